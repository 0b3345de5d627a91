/** The numbers are those of the viewer mode in the settings (`glassen`). */
export enum PageMode {
  none = 0,
  readOnly = 1,
  minimalRead = 2,
  minimal = 3,
  free = 4,
  social = 5,
}
