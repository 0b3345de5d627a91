/** The hooks that the page offers to the core as `orvella.frontend`; the core looks them up at each call. */
import type { NextStep } from '../interaction/machine/stateMachineParts.ts';
import type { TourStep } from '../interaction/tour/step.ts';
import type { UndoState } from '../model/live/ports.ts';
import type { CursorPlace } from './notes/writing/rangeAt.ts';
import type { Progress } from './overlays/progress.ts';
import type { Box } from './panels/panelPlace.ts';
import type { SearchPanel } from './research/searchPanel.ts';
import type { MapPropertyState, SelectionNotice } from './selectionRecords.ts';
import type { TextBox } from './textBox/textBox.ts';
import type { TextPlace } from './textBox/textBoxPlace.ts';

/** Why a map could not be saved or has to be left, or anything else that the user must be told. */
export interface ConstraintWarning {
  readonly unauthorized?: boolean;
  readonly noconnection?: boolean;
  /** The map could not be saved, but no change is lost when the page is closed. */
  readonly isKept?: boolean;
  readonly error?: number;
  /** Paragraphs of a warning in the core's own words, for instance about a file that was refused. */
  readonly message?: readonly string[];
}

/** Long work for which a progress message can be shown. */
export type ProgressKind =
  | ('creating' | 'saving' | 'loading' | 'preparing' | 'closing')
  | ('enriching' | 'lookup' | 'explore' | 'layouting' | 'export' | 'collaboration')
  | ('loading3D' | 'uploading' | 'downloading' | 'pasting');

/** The events that the core sends by name, with the types of their values. `eventAnswers.ts` handles them. */
export interface UiEvents {
  /** A map is open. */
  onActivatedMap: null;
  /** A map was opened, or this user has changed it, also by undo or redo. Sent with the next frame. */
  onChangedHistory: UndoState;
  /** Asks the page to refresh its tools and an open panel: others have changed the map, or pictures have loaded. */
  doRefresh: null;
  /** The map's size on the page has changed. */
  onResize: null;
  /** The text that is being edited has moved on the page: its new middle, in page pixels. */
  onTextMoved: TextPlace;
  /** Asks the page to send what is being written, since the map is about to be saved or shared. */
  doHandIn: null;
  /** Where to put the cursor in the note that opens next. */
  doGoOnInNote: CursorPlace;
  /** What the user can do next on the map; null when that is over. */
  onNextStep: NextStep | null;
  /** A text for screen readers. */
  onSpoken: string;
  /** The text of a step of the guided tour; null when the tour is over. */
  onTourStep: string | null;

  /** Whether this user may share maps. */
  canSocial: boolean;
  /** The address of the copy that was shared; empty when this page, a changed copy, cannot be shared from here. */
  onShared: string;
  /** Whether the connection is lost, or another trouble with it. `toolbar/collaborators.ts` has the message for each value. */
  onWorkingAlone: boolean | 'slow' | 'limited' | 'refused' | 'unkept' | 'overflowing' | 'outdated';
  /** The map was saved, or a new map has reached the service after an attempt that failed. */
  onStored: null;
  /** A message about what happened to the map without this user, such as changes by others. It stays until it is closed. */
  onMapNews: string;
  /** A message about the user's last step or the selection, where the map doesn't show what happened. It goes after a while. */
  onStepNews: string;
  /** The message with this text is no longer true. */
  onNewsOver: string;

  /** A replay has begun, by a button of the page or on the map. */
  onStartedCreation: null;

  /** The user has moved in 3D, so the page can hide the hint that explains how. */
  onSteered3D: null;
  onStartedPresentation3D: null;
  onChangedPlaces3D: 'recorded' | 'cleared';

  /** The changed links of a topic, in their stored form. */
  onChangedLinks: string;
  onChangedCustomProperties: readonly object[];
  doStartCustomProperties: readonly object[];
  /** A reader has pressed the links mark of a topic with several links. The topic is selected. */
  doStartLinks: null;
}

export interface UiHooks {
  /** Builds the page's controls; once, before a map exists. */
  create(): void;
  /** Fits the controls to the host and the kind of user; once, after the page's address was read. */
  start(): void;
  /** Fetches the steps of the guided tour, which few people need. */
  loadTour(): Promise<void>;

  /** Handles a press on the map or anywhere else outside the page's controls. Returns whether that closed a panel. */
  touchDown(isFinger: boolean): boolean;
  closeAllPanelsColorpickers(unconditional: boolean): void;
  kBEnter(): void;
  /** Whether the map may handle this wheel event. */
  wheelMe(event: WheelEvent): boolean;
  show3Dmenus(goIn3D: boolean): void;
  triggerStartNotes(): void;
  /** Opens the text box over the text on the map, whose middle is at `x` and `y`; `matrix` is the view's, with that origin. */
  triggerUserInputMenu(x: number, y: number, matrix: string, text: string, selectAll?: boolean | null): void;
  /** Somebody else has changed the text that the box shows. Returns whether the box shows theirs now: not if the user has typed. */
  takeText(old: string, text: string): boolean;
  /** Whether the text box is the page's own. That has the focus before it opens, so the browser types the first letter there. */
  writesLetters(): boolean;
  isNotesDialogOpen(): boolean;
  /** Where the cursor is in the open note. */
  cursorInNote(): CursorPlace | undefined;
  /** Whether notes can be opened here; if not, their tool is removed. */
  isNotesEditorCompatible(): boolean;

  onProgressStarting(kind: ProgressKind, isLoading: boolean): void;
  onProgressFinishing(kind: ProgressKind, wasLoading: boolean): void;
  showConstraintWarning(warning: ConstraintWarning): void;
  /** Asks a question with the answers Yes and No. */
  askYesOrNo(question: string): Promise<boolean>;

  onSelectionChanged(state: SelectionNotice): void;
  onPropertyChanged(state: MapPropertyState): void;
  /** The names of everybody who has the map open, or null while the user is alone; `me` is this user's name among them. */
  onCollaborators(names: readonly string[] | null, me?: string): void;
  onBackendEvent<N extends keyof UiEvents>(name: N, value: UiEvents[N]): boolean;

  // Hosts know these by name, so they are no events, unlike the beginnings, such as `onStartedCreation`.
  onEndedPresentation(): void;
  onEndedPresentation3D(): void;
  onEndedCreation(): void;
}

/** Where the page goes when it leaves the editor; `anon` is for people without an account. */
export type LeavingAddresses = Record<'landing' | 'userspace' | 'anon', string>;

/** Functions that parts of the page, or a host, set to take over input from the map. */
export interface MapInputHooks {
  /** Whether the map may handle this wheel event. */
  onWheel?: ((event: WheelEvent) => boolean) | undefined;
  onKBEnter?: (() => void) | undefined;
  /** The box in which texts are typed, set when the page is created. Hosts may open it, or put their own here before. */
  inputMenuWorker?: Pick<TextBox, 'init' | 'show' | 'getCaret'>;
  /** For hosts that list links themselves: gets those of a topic whenever they change. */
  onChangedLinks?(links: string): void;
}

/** How the next chosen file is imported. */
export interface ImportSettings {
  /** A type in `formatTable.ts`, such as "opml". */
  importFileType: string;
  /** If false, the file is read as a data URL. */
  importFileReadAsText: boolean;
}

/** What `createUi` makes: its hooks, and the few values that the core or a host reads or sets. */
export interface Ui extends UiHooks, MapInputHooks, ImportSettings {
  /** What the tools leave free of a small window, where the map is then centred. */
  freeArea?(): Box | null;
  /** The search for pictures, on pages that have its elements. A host may put its own there. */
  ReSearch: Pick<SearchPanel, 'init' | 'show' | 'onResize' | 'onIdeaChanged'>;
  /** The progress message, for hosts to show during work of their own. */
  readonly loadFrame: Pick<Progress, 'attachTo' | 'changeMessage' | 'clearLoader' | 'close'>;
  /** The steps of the guided tour; none until it is loaded. */
  quickTourLibrary: { states: readonly TourStep[] };
  /** Picture elements that wait for a library picture from a native host, by resource key. */
  readonly libFlags: { readonly buttonsResolveMap: Record<string, HTMLImageElement> };
  /** Addresses to which the page goes when it leaves the editor. Hosts may replace them. */
  appnavigator: { readonly location: LeavingAddresses };
}
