/** What the open map needs of its surroundings. The page hands in the real things, tests hand in fakes. */

import type { FrameLoop } from '../../animation/frameLoop.ts';
import type { Matrix } from '../../foundation/geometry/matrix.ts';
import type { MapPoint, PagePoint, Point, Size } from '../../foundation/geometry/point.ts';
import type { Guid } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { SharingChannel } from '../../history/channel.ts';
import type { UiEvents } from '../../ui/hooks.ts';
import type { ChangeRecorder, PropertyChange } from '../properties/cell.ts';
import type { EditKind } from '../properties/edits.ts';
import type { Surroundings } from '../properties/styleRules.ts';
import type { MapObject } from './item.ts';
import type { MindMap } from './map.ts';
import type { GlobalLibrary } from './pictures/pictureLibrary.ts';
import type { GlobalStyleLibrary } from './styles/styleLibrary.ts';

export interface Measurer {
  /** Width in map units; the font is a font text of the drawing surface, such as "bold 16px Arial". */
  measureWidth(text: string, font: string): number;
  /** How many times wider letters are than in the font itself, when the system uses another font in its place. */
  wideningOf(font: string): number;
}

/** What the map tells the page or the native host. */
export interface UiNotices {
  onSelectionChanged(): void;
  onPropertyChanged(): void;
  onBackendEvent<N extends keyof UiEvents>(name: N, value: UiEvents[N]): void;
}

/** A loaded picture. Only the code that draws it knows what else it is. */
export interface Picture {
  readonly naturalWidth: number;
  readonly naturalHeight: number;
}

export interface PictureLoader {
  /**
   * Never rejects: resolves to undefined when the picture cannot be loaded. The same address is loaded only once. Native
   * hosts need the type, an image by default.
   */
  load(address: string, type?: 'image' | 'icon'): Promise<Picture | undefined>;
  /** The picture as a PNG data address; undefined when the browser does not let its pixels be read. */
  dataUrl(picture: Picture): string | undefined;
  /** The average colour of the picture as text; undefined when the browser does not let its pixels be read. */
  colorOf(picture: Picture): string | undefined;
}

/** The user under whose name edits are recorded. */
export interface MapUser {
  readonly id: Guid;
  readonly name: string;
  /** Colour text. */
  readonly color: string;
}

/** An undo step that is still being filled. Closing it twice does nothing, and so does filling a closed one. */
export interface OpenStep {
  /** `kind` defaults to that of the step. Undo and redo restore places exactly only if they are passed as points. */
  addMethod(item: MapObject, values: readonly (string | Point)[], kind?: EditKind): void;
  addProperty(item: MapObject, change: PropertyChange): void;
  flush(): void;
}

/** Whether there is anything to undo or redo. */
export interface UndoState {
  readonly canUndo: boolean;
  readonly canRedo: boolean;
}

/** The map's edit history. Only `edit.ts` opens steps; cells record into the open one. */
export interface EditStack extends ChangeRecorder {
  begin(kind: EditKind): OpenStep;
  /** Joins the steps from here to `endGroup` into one undo, with `earlier` too if that is still the last step. */
  beginGroup(earlier?: object): void;
  /** Between `beginGroup` and `endGroup`. */
  readonly isInGroup: boolean;
  /** Returns how many steps were joined. */
  endGroup(): number;
  /** Undoes the last step together with the one before it from now on. */
  joinLast(): void;
  /** Nothing to undo, and no step open. */
  readonly isAtStart: boolean;
  /** The last step, if any. While a step is open, this is an object that never stands for a closed one. */
  readonly lastStep: object | undefined;
  /** Whether a step that was once the last one has not been taken back. */
  isInEffect(step: object | undefined): boolean;
  /** Whether branches were folded or unfolded since this step, or at all if it is undefined, and nothing else was done. */
  hasOnlyFolds(since: object | undefined): boolean;
  /** Replaced by a new object at every change of the history. */
  readonly undoState: UndoState;
  /** Takes back the last step, with all steps that were joined to it. */
  undo(): void;
  redo(): void;
  /** Undoes the last step as if it had never been made: redo brings back what could be redone before it. */
  cancel(): void;
  /** Forgets everything, so that an import cannot be undone. */
  clear(): void;
  /** Sends edits to others who have the map open. Replaced when sharing begins or ends. */
  channel: SharingChannel;
}

/** What the map asks of the window that shows it. */
export interface MapViewport {
  /** In page pixels. */
  readonly windowSize: Size;
  /** Page pixels for each map unit, on average of both directions. */
  readonly scale: number;
  /** Where the map's origin stands until somebody moves the view, in page pixels. */
  readonly restingOrigin: PagePoint;
  /** A random point in view, at least 5 % away from every edge. */
  randomVisiblePoint(): MapPoint;
  getCurrentMatrix(): Matrix;
}

/** Objects that belong to one map, but are made by folders that this one must not import. */
export interface MapParts {
  readonly stack: EditStack;
  readonly viewport: MapViewport;
}

export interface MapPorts {
  readonly settings: Settings;
  readonly surroundings: Surroundings;
  readonly frames: FrameLoop;
  readonly measurer: Measurer;
  readonly ui: UiNotices;
  readonly pictures: PictureLoader;
  /** The built-in pictures and map styles. */
  readonly library: GlobalLibrary;
  readonly styles: GlobalStyleLibrary;
  /** Key of the map at the hosting service; set before a map is built, since picture addresses carry it. */
  activeMapKey(): string;
  user(): MapUser;
  partsFor(map: MindMap): MapParts;
}
