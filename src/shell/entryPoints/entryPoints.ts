/**
 * The global functions by which the page and native hosts call the core, named `orvella_backend_` and a name of this table. Their
 * placeholders, their binding, the reading of their arguments and their types all come from here.
 */
import type { ArgumentKind } from './arguments.ts';

export interface EntryPoint {
  readonly args: readonly ArgumentKind[];
  /** What it returns before the core has started, or when it needs an open map and there is none. */
  readonly neutral: unknown;
  readonly needsMap: boolean;
}

interface Row<A extends readonly ArgumentKind[], N, M extends boolean> extends EntryPoint {
  readonly args: A;
  readonly neutral: N;
  readonly needsMap: M;
}

/** Works without a map too. */
function always<const A extends readonly ArgumentKind[]>(...args: A): Row<A, undefined, false> {
  return { args, neutral: undefined, needsMap: false };
}

/** Acts on the open map. */
function onMap<const A extends readonly ArgumentKind[]>(...args: A): Row<A, undefined, true> {
  return { args, neutral: undefined, needsMap: true };
}

const answering = <A extends readonly ArgumentKind[], N, M extends boolean>(
  row: Row<A, unknown, M>,
  neutral: N,
): Row<A, N, M> => ({ ...row, neutral });

export const ENTRY_POINTS = {
  // The life of a map
  coreNewMap: always('options', 'guid', 'text'),
  coreLoadMap: always('options', 'guid', 'text', 'text'),
  coreLoadFileToLoad: always(),
  coreImport: always('text', 'text', 'text', 'text'),
  coreOpenAsMap: always('text', 'text', 'text'),
  coreSaveMap: answering(onMap('flag'), null),
  coreSaveMapJSON: answering(onMap('flag'), null),
  coreSaveStyle: answering(onMap(), null),
  webSaveMap: always('flag'),
  webCleanMap: always(),
  getActiveMapKey: answering(always(), null),
  getActiveMapInstanceId: answering(always(), null),
  getActiveMapSuggestedName: answering(always(), null),
  getActiveMapName: answering(onMap(), null),
  setActiveMapName: answering(onMap('text'), null),
  getNewGuid: answering(always(), null),
  getCollaborators: answering(onMap(), []),
  stackIsOnZero: answering(always(), false),
  /** Whether unsaved changes stay with the open map when another one takes its place. */
  keepsUnsaved: answering(always(), false),
  /** What of the map gets lost when it is closed without saving: 'nothing', 'changes' or 'all'. */
  droppedByDiscard: answering(always(), 'changes'),
  isDemoUser: answering(always(), false),
  isAnonymousUser: answering(always(), false),

  // Exports, pictures, and calls that are passed on to a native host
  coreExport: answering(onMap('text', 'real', 'real'), null),
  coreExportAsync: onMap('text', 'text', 'text'),
  webExport: onMap('text', 'real', 'real'),
  externalDoSaveAndGoBack: always(),
  externalDoDiscardAndGoBack: always(),
  externalGetResourceBySendingBack: always('text', 'text'),
  externResourceIsReady: answering(always('text', 'text', 'text'), true),
  doCloseKeyboard: always(),
  doShowNativeNotes: always('text'),
  checkUrl: answering(always('text'), true),
  function: answering(always('text', 'text'), {}),

  // The interaction on the map, and text input. Hosts pass some of these an argument, which is ignored.
  enterBlockedState: onMap(),
  leaveBlockedState: onMap(),
  machinaQuit: onMap(),
  enterMultiSimpleSelectState: onMap(),
  enterUserInputMenuState: onMap(),
  submitText: onMap('text'),
  changeText: onMap('text'),
  submitTextThenAddTopicThenEnterUserInputMenuState: onMap('text', 'text'),
  submitNotes: onMap('text', 'guids?'),
  getValueForNotes: answering(onMap(), null),
  changeLinks: onMap('text', 'guids?'),
  getValueForLinks: answering(onMap(), null),

  // The built-in libraries
  getGroupedImages: answering(always(), []),
  getGroupedBackgroundImages: answering(always(), []),
  getGroupedIcons: answering(always(), []),
  getMapStyles: answering(always(), []),

  // What is selected
  getLastSelectedTopicID: answering(onMap(), null),
  getLastSelectedBoundaryID: answering(onMap(), null),
  getLastSelectedRelationshipID: answering(onMap(), null),
  getSelectedItemID: answering(onMap(), null),
  hasSelectedTopic: answering(onMap(), false),
  hasSelectedBoundary: answering(onMap(), false),
  hasSelectedRelationship: answering(onMap(), false),
  getCustomProperties: answering(onMap(), []),
  getSelectionStates: answering(onMap(), {}),
  getMenuShapes_States: answering(onMap(), {}),
  getMenuLine_States: answering(onMap(), {}),
  getMenuFont_States: answering(onMap(), {}),
  getMenuImage_States: answering(onMap(), {}),
  getMenuBG_States: answering(always(), {}),

  // New items, the clipboard and the history
  addTopic: onMap(),
  addSibling: onMap(),
  addCallout: onMap(),
  addFloating: onMap(),
  addRelationship: onMap(),
  addBoundary: onMap(),
  detachSelectedTopics: onMap(),
  deleteSelected: onMap(),
  copySelected: onMap(),
  cutSelected: onMap(),
  pasteSelected: onMap(),
  undo: onMap(),
  redo: onMap(),

  // The look of the selected items
  changeTopicShape: onMap('whole?'),
  changeBoundaryShape: onMap('whole?'),
  changeRelationshipShape: onMap('whole?'),
  changeRelationshipRef1PointShape: onMap('whole?'),
  changeRelationshipRef2PointShape: onMap('whole?'),
  changeImagePosition: onMap('whole?'),
  changeIconPosition: onMap('whole?'),
  changeTopicImage: onMap('guid'),
  changeImageFromUpload: onMap('guid', 'text'),
  addIcon: onMap('guid'),
  removeOneIcon: onMap(),
  removeAllIcons: onMap(),
  changeLineColor: onMap('color'),
  changeLineWidth: onMap('whole?'),
  changeLinePattern: onMap('whole?'),
  changeFillColor: onMap('color'),
  changeTieWidth: onMap('whole?'),
  changeTieShape: onMap('whole?'),
  changeFontName: onMap('text'),
  changeFontSize: onMap('whole?'),
  changeFontBold: onMap('flag'),
  changeFontItalic: onMap('flag'),
  changeFontColor: onMap('color'),
  clearTextFormating: onMap(),
  clearSelectedFormats: onMap(),

  // The look of the map
  changeMapStyle: onMap('whole'),
  changeHasRainbowStyle: onMap('flag'),
  changeBgColor: onMap('color'),
  changeBgImage: onMap('guid'),
  changeBgImageFromUpload: onMap('guid', 'text'),
  changeBgImagePlacement: onMap('whole?'),
  changeBgIsTransformable: onMap('flag'),
  startBgImageTransparency: onMap(),
  previewBgImageTransparency: onMap('whole'),
  changeBgImageTransparency: onMap('whole'),
  changeFgImage: onMap('guid'),
  changeFgImageFromUpload: onMap('guid', 'text'),
  changeFgImageTransform: onMap('whole?'),
  changeFgIsTransformable: onMap('flag'),
  startFgImageTransparency: onMap(),
  previewFgImageTransparency: onMap('whole'),
  changeFgImageTransparency: onMap('whole'),

  // The view
  viewCenter: onMap(),
  viewReset: onMap(),
  viewResetSkewRotate: onMap(),
  viewRotate: onMap('steps'),
  viewSkewX: onMap('steps'),
  viewZoom: onMap('steps'),
  render: always(),
  skipShadows: always('flag'),
  change2DorISO: always('text'),

  // Presentations
  globalPresentationEnter: onMap(),
  globalPresentationLeave: onMap(),
  presentationEnter: onMap(),
  presentationLeave: onMap(),
  presentationCapture: onMap(),
  presentationPlay: onMap(),
  presentationStop: onMap(),
  presentationClear: onMap(),
  focusLensEnter: onMap(),
  focusLensLeave: onMap(),
  creationEnter: onMap(),
  creationLeave: onMap(),
  presentation3DEnter: onMap('text'),
  presentation3DLeave: onMap(),
  presentation3DCapture: onMap(),
  presentation3DPlay: onMap(),
  presentation3DStop: onMap(),
  presentation3DClear: onMap(),

  // What other services do with the map
  playAudio: answering(onMap('truth'), ''),
  editImage: onMap('text'),
  socialization: onMap(),
  modification: onMap('text'),
  konstruktion: onMap('text'),
} satisfies Record<string, EntryPoint>;

export type EntryPointName = keyof typeof ENTRY_POINTS;

export const entryPoints = Object.entries(ENTRY_POINTS) as [EntryPointName, EntryPoint][];

/** Under which name the page and hosts find an entry point in the global scope. */
export const globalName = (name: EntryPointName): string => `orvella_backend_${name}`;
