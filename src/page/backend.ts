/** The core's global entry points, with their types. Each is looked up when it is called, since the core replaces them as it starts. */
import type { PictureGroup } from '../model/live/pictures/library.ts';
import type {
  BackgroundState,
  FontState,
  ImageState,
  LineState,
  MapStyleEntry,
  SelectionNotice,
  ShapeState,
} from './states.ts';

/** A place in page pixels. */
interface BoxAnswer {
  readonly ok: 1;
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

interface NoAnswer {
  readonly ok: 0 | -1;
}

type Command = () => void;
type TextCommand = (value: string) => void;

export interface Backend {
  // The life of the map
  coreOpenAsMap(name: string, mapKey: string, file: string): void;
  coreImport(type: string, mapKey: string, name: string, data: string): void;
  coreSaveMap(close: string): string;
  coreSaveStyle(): string;
  webExport(type: string, width?: string, height?: string): void;
  socialization: Command;
  webSaveMap(close: string): void;
  webCleanMap: Command;
  externalDoSaveAndGoBack: Command;
  externalDoDiscardAndGoBack: Command;
  stackIsOnZero(): boolean;
  isDemoUser(): boolean;
  isAnonymousUser(): boolean;
  getActiveMapKey(): string | null;
  getActiveMapInstanceId(): string | null;
  getActiveMapName(): string | null;
  getActiveMapSuggestedName(): string | null;
  getNewGuid(): string;

  // The interaction on the map
  machinaQuit: Command;
  enterBlockedState: Command;
  leaveBlockedState: Command;
  submitText: TextCommand;
  render: Command;

  // What is selected
  getSelectedItemID(): string | null;
  getLastSelectedTopicID(): string | null;
  hasSelectedTopic(): boolean;
  hasSelectedRelationship(): boolean;
  getSelectionStates(): SelectionNotice;
  /** Asks or does by name what has no entry point of its own. `ok` is 1 when there was an answer. */
  function(name: 'getSelectedItemGeometry', value: ''): BoxAnswer | NoAnswer;
  function(name: 'showSelectedItemBeside', value: string): { readonly ok: 1 } | NoAnswer;
  function(name: 'getSelectedTopicText', value: ''): { readonly ok: 1; readonly text: string } | NoAnswer;
  function(
    name: 'getSelectedTopicIDs',
    value: '',
  ): { readonly ok: 1; readonly ids: readonly string[] } | NoAnswer;
  getMenuShapes_States(): ShapeState;
  getMenuLine_States(): LineState;
  getMenuFont_States(): FontState;
  getMenuImage_States(): ImageState;
  getMenuBG_States(): BackgroundState;

  // The built-in libraries
  getMapStyles(): readonly MapStyleEntry[];
  getGroupedImages(): readonly PictureGroup[];
  getGroupedIcons(): readonly PictureGroup[];
  getGroupedBackgroundImages(): readonly PictureGroup[];

  // Editing
  addTopic: Command;
  addSibling: Command;
  addCallout: Command;
  addFloating: Command;
  addRelationship: Command;
  addBoundary: Command;
  cutSelected: Command;
  copySelected: Command;
  pasteSelected: Command;
  deleteSelected: Command;
  undo: Command;
  redo: Command;

  // Notes, which are HTML, and lists of links; `topics` are identifiers with commas between them
  getValueForNotes(): string | null;
  submitNotes(html: string, topics: string): void;
  doShowNativeNotes: TextCommand;
  getValueForLinks(): string | null;
  changeLinks(links: string, topics: string): void;

  // Formatting; numbers as decimal text, colours "0x" and eight hex digits
  changeTopicShape: TextCommand;
  changeRelationshipShape: TextCommand;
  changeBoundaryShape: TextCommand;
  changeRelationshipRef1PointShape: TextCommand;
  changeRelationshipRef2PointShape: TextCommand;
  changeFillColor: TextCommand;
  changeLineColor: TextCommand;
  changeLineWidth: TextCommand;
  changeLinePattern: TextCommand;
  changeTieShape: TextCommand;
  changeTieWidth: TextCommand;
  changeFontName: TextCommand;
  changeFontSize: TextCommand;
  changeFontBold: TextCommand;
  changeFontItalic: TextCommand;
  changeFontColor: TextCommand;
  clearTextFormating: Command;
  changeBgColor: TextCommand;
  changeMapStyle: TextCommand;

  // Pictures, by their identifier; an uploaded one comes with the ending of its file
  changeTopicImage: TextCommand;
  changeImageFromUpload(id: string, ending: string): void;
  changeImagePosition: TextCommand;
  addIcon: TextCommand;
  changeIconPosition: TextCommand;
  removeOneIcon: Command;
  removeAllIcons: Command;
  changeBgImage: TextCommand;
  changeBgImageFromUpload(id: string, ending: string): void;
  changeBgIsTransformable: TextCommand;
  changeBgImagePlacement: TextCommand;
  startBgImageTransparency: Command;
  previewBgImageTransparency: TextCommand;
  changeBgImageTransparency: TextCommand;
  changeFgImage: TextCommand;
  changeFgImageFromUpload(id: string, ending: string): void;
  changeFgIsTransformable: TextCommand;
  changeFgImageTransform: TextCommand;
  startFgImageTransparency: Command;
  previewFgImageTransparency: TextCommand;
  changeFgImageTransparency: TextCommand;
  /** "images", "background" or "foreground". */
  editImage: TextCommand;

  // The view
  viewZoom: TextCommand;
  viewReset: Command;
  viewRotate: TextCommand;
  viewSkewX: TextCommand;
  viewResetSkewRotate: Command;

  /** What to read aloud: the whole map, or the topic that was selected last. */
  playAudio(isWhole: boolean): string;

  // Presentations
  globalPresentationEnter: Command;
  globalPresentationLeave: Command;
  presentationEnter: Command;
  presentationLeave: Command;
  presentationCapture: Command;
  presentationPlay: Command;
  presentationStop: Command;
  presentationClear: Command;
  focusLensEnter: Command;
  focusLensLeave: Command;
  creationEnter: Command;
  presentation3DEnter: TextCommand;
  presentation3DLeave: Command;
  presentation3DCapture: Command;
  presentation3DPlay: Command;
  presentation3DStop: Command;
  presentation3DClear: Command;
  creationLeave: Command;
}

export type EntryPoint = keyof Backend;

// The global scope is an outer edge: the core promises that each name stands there, with these types.
const scope = globalThis as unknown as Record<string, (...values: unknown[]) => unknown>;

export const backend = new Proxy({} as Backend, {
  get:
    (_, name: string) =>
    (...values: unknown[]) =>
      scope[`orvella_backend_${name}`]?.(...values),
});
