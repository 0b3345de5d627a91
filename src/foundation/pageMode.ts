/** What a page lets its user do. Pages give the number as `glassen` in their configuration object. */
export enum PageMode {
  /** The editor itself. */
  none = 0,
  readOnly = 1,
  minimalRead = 2,
  minimal = 3,
  free = 4,
  social = 5,
}
