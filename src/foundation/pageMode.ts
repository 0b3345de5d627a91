/** What a page lets its user do: the setting `pageMode`, which hosts give by these numbers under the name `glassen`. */
export enum PageMode {
  /** The editor itself. */
  none = 0,
  readOnly = 1,
  minimalRead = 2,
  minimal = 3,
  free = 4,
  social = 5,
}
