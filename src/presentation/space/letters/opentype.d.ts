/** The form of the package that both Node and the page's bundle can take. */
declare module 'opentype.js/dist/opentype.mjs' {
  export * from 'opentype.js';
}
