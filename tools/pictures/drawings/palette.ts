/** The colours of the libraries' own drawings. */
export const palette = {
  red: '#e5484d',
  orange: '#f47e43',
  yellow: '#f5b72e',
  gold: '#dd9f1c',
  green: '#2f9e63',
  teal: '#14919b',
  sky: '#38a3e0',
  blue: '#2f7de1',
  navy: '#34466b',
  purple: '#8b63c9',
  pink: '#e0619a',
  brown: '#a1683a',
  grey: '#8793a3',
  slate: '#5b6675',
  black: '#2b3444',
} as const;

/**
 * A union of the key names, so code that asks for a colour outside the table does not compile.
 */
export type PaletteColor = keyof typeof palette;
