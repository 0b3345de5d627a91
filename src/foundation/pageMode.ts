/** What a page lets its user do. The numbers are those of the setting `glassen`. */
export enum PageMode {
  /** The editor itself. */
  none = 0,
  readOnly = 1,
  minimalRead = 2,
  minimal = 3,
  free = 4,
  social = 5,
}
