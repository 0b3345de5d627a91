/** The small services that the page, the core and hosts reach as `core` of the configuration object. */
export interface PageServices {
  manipulator?: { focusHiddenArea(): void };
}
