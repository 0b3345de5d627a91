/** The hooks that the page offers to the core as `orvella.frontend`; the core looks them up at each call. */
import type { NextStep } from '../interaction/machine/parts.ts';
import type { QTOneStateModel } from '../interaction/tour/step.ts';
import type { HistoryReach } from '../model/live/ports.ts';
import type { CursorPlace } from './notes/writing/rangeAt.ts';
import type { Progress } from './overlays/progress.ts';
import type { Box } from './panels/place.ts';
import type { SearchPanel } from './research/searchPanel.ts';
import type { MapPropertyState, SelectionNotice } from './selectionRecords.ts';
import type { Place } from './textBox/place.ts';
import type { TextBox } from './textBox/textBox.ts';

/** Why a map could not be saved or has to be left, or anything else that the user must be told. */
export interface ConstraintWarning {
  readonly unauthorized?: boolean;
  readonly noconnection?: boolean;
  /** All changes outlive the page, although the map could not be saved. */
  readonly isKept?: boolean;
  readonly error?: number;
  /** Paragraphs of a warning in the core's own words, for instance about a file that was refused. */
  readonly message?: readonly string[];
}

/** Long work that a message of progress can tell of. */
export type ProgressKind =
  | ('creating' | 'saving' | 'loading' | 'preparing' | 'closing')
  | ('enriching' | 'lookup' | 'explore' | 'layouting' | 'export' | 'collaboration')
  | ('loading3D' | 'uploading' | 'downloading' | 'pasting');

/** The events that the core tells by name, with what comes along. The page's answers stand in `frontEnd.ts`. */
export interface PageEvents {
  /** A map is open. */
  onActivatedMap: null;
  /** A change has come to rest on the map. */
  onChangedHistory: HistoryReach;
  /** The map has another size on the page. */
  onResize: null;
  /** What is being written stands elsewhere: its middle, in page pixels. */
  onTextMoved: Place;
  /** What is being written belongs to the map now: it is about to be saved. */
  doHandIn: null;
  /** In the note that opens next, one goes on writing there. */
  doGoOnInNote: CursorPlace;
  /** What the user can do next; nothing when that is over. */
  onNextStep: NextStep | null;
  /** For people who hear the page. */
  onSpoken: string;
  /** The text of a step of the guided tour; nothing when it is over. */
  onTourStep: string | null;

  /** Whether this user may share maps. */
  canSocial: boolean;
  /** The address of the copy that was shared; empty when this page, a changed copy, cannot be shared from here. */
  onShared: string;
  /** Whether the connection to the others who edit the map is lost, the service takes nothing from here, or has been updated. */
  onWorkingAlone: boolean | 'slow' | 'limited' | 'refused' | 'unkept' | 'overflowing' | 'outdated';
  /** The map is saved, as was asked for, or the service has got a new one that it could not be given at first. */
  onStored: null;
  /** What has happened to the map meanwhile, in words. */
  onMapNews: string;
  /** What one's own last step did, or what has become of the selection, where the map does not show it, in words. */
  onStepNews: string;
  /** Such words are no longer true. */
  onNewsOver: string;

  /** A replay has begun, by a button of the page or on the map. */
  onStartedCreation: null;

  /** Somebody moves about in 3D, and needs no more advice. */
  onSteered3D: null;
  onStartedPresentation3D: null;
  onChangedPlaces3D: 'recorded' | 'cleared';

  /** The links of a topic, as it keeps them. */
  onChangedLinks: string;
  onChangedCustomProperties: readonly object[];
  doStartCustomProperties: readonly object[];
  /** A reader has pressed the links of a topic that has several; it is selected. */
  doStartLinks: null;
}

export interface PageHooks {
  /** Builds the page's controls; once, before a map exists. */
  create(): void;
  /** Fits the controls to the host and the kind of user; once, after the page's address was read. */
  start(): void;
  /** Fetches the steps of the guided tour, which few people need. */
  loadTour(): Promise<void>;

  /** A press on the map or anywhere else outside the page's controls. Answers whether it has closed something. */
  touchDown(isFinger: boolean): boolean;
  closeAllPanelsColorpickers(unconditional: boolean): void;
  kBEnter(): void;
  /** Whether the map may have this turn of the wheel. */
  wheelMe(event: WheelEvent): boolean;
  show3Dmenus(goIn3D: boolean): void;
  triggerStartNotes(): void;
  /** Shows the text box over the middle of the text on the map; the matrix is the view's, from there. */
  triggerUserInputMenu(x: number, y: number, matrix: string, text: string, selectAll?: boolean | null): void;
  /** Whether that box is the page's own: it has the keyboard before it opens, so the browser writes the first letter there. */
  writesLetters(): boolean;
  isNotesDialogOpen(): boolean;
  /** Where somebody is writing in the open note. */
  cursorInNote(): CursorPlace | undefined;
  /** Whether notes can be opened here; without them, their tool goes. */
  isNotesEditorCompatible(): boolean;

  onProgressStarting(kind: ProgressKind, isLoading: boolean): void;
  onProgressFinishing(kind: ProgressKind, wasLoading: boolean): void;
  showConstraintWarning(warning: ConstraintWarning): void;
  /** Asks something that Yes and No answer. */
  askYesOrNo(question: string): Promise<boolean>;

  onSelectionChanged(state: SelectionNotice): void;
  onPropertyChanged(state: MapPropertyState): void;
  /** Who is there; `me` is the one of this page. */
  onCollaborators(names: readonly string[] | null, me?: string): void;
  onBackendEvent<N extends keyof PageEvents>(name: N, value: PageEvents[N]): boolean;

  onEndedPresentation(): void;
  onEndedPresentation3D(): void;
  onEndedCreation(): void;
}

/** Where the page goes when it leaves the editor; `anon` is for people without an account. */
export type Places = Record<'landing' | 'userspace' | 'anon', string>;

/** What the page does with the map's input, as long as one of its own parts wants it. */
export interface MapInputHooks {
  /** Whether the map may have this turn of the wheel. */
  onWheel?: ((event: WheelEvent) => boolean) | undefined;
  onKBEnter?: (() => void) | undefined;
  /** The box in which texts are typed, since the page was created; pages of hosts may open it, too. */
  inputMenuWorker?: Pick<TextBox, 'init' | 'show' | 'getCaret'>;
  /** For hosts that list links themselves: gets those of a topic whenever they change. */
  onChangedLinks?(links: string): void;
}

/** How the next chosen file is imported. */
export interface ImportSettings {
  /** The word of the importer: "opml", "free", "mind" or "txt". */
  importFileType: string;
  /** Else as a data address. */
  importFileReadAsText: boolean;
}

/** The page object: its hooks, and the few values that the core or a host reads or sets. */
export interface FrontEnd extends PageHooks, MapInputHooks, ImportSettings {
  /** What the tools leave free of a small window, where the map is then centred. */
  freeArea?(): Box | null;
  /** The search for pictures, on pages that have its elements. A host may put its own there. */
  ReSearch: Pick<SearchPanel, 'init' | 'show' | 'onResize' | 'onIdeaChanged'>;
  /** The message of progress, for hosts that have work of their own to tell of. */
  readonly loadFrame: Pick<Progress, 'attachTo' | 'changeMessage' | 'clearLoader' | 'close'>;
  /** The steps of the guided tour; none until it is loaded. */
  quickTourLibrary: { states: readonly QTOneStateModel[] };
  /** Picture elements that wait for a library picture from a native host, by resource key. */
  readonly libFlags: { readonly buttonsResolveMap: Record<string, HTMLImageElement> };
  /** Where it leaves for. Hosts may put their own there. */
  appnavigator: { readonly location: Places };
}
