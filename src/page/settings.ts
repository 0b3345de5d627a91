/** The host's flags that the page reads. */
const FLAGS = [
  'web',
  'iOS',
  'presentIn3D',
  'presentInVR',
  'hideTopMenus',
  'hideBottomMenus',
  'hidePresentation',
  'hideNotes',
  'textToSpeech',
  'saveStyleOnSaveButton',
  'useSystemClipboard',
] as const;

export type PageSettings = Readonly<Record<(typeof FLAGS)[number], boolean>>;

/** A flag that the host leaves out is off. */
export function readSettings(host: Readonly<Record<string, unknown>>): PageSettings {
  return Object.fromEntries(FLAGS.map((flag) => [flag, Boolean(host[flag])])) as PageSettings;
}
