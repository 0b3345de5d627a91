import { Line } from '../../foundation/geometry/line.ts';
import type { MapPoint, PagePoint, Size } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { LookupMenuAction, QuickMenuAction, ReaderMenuAction } from '../properties/viewEnums.ts';
import type { Connectable, MapItem, TopicParent } from './item.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';

interface ClickedMenu {
  readonly item: TopicParent;
  /** At the right corner of the item, else at the left one. */
  readonly right: boolean;
  readonly action: QuickMenuAction;
  readonly center: PagePoint;
  /** Where the mouse was. */
  readonly mouse: PagePoint;
  /** What the click has left selected. */
  selected: MapItem | null;
}

/** What is drawn over the map for a moment: previews of a drag, menus on the canvas, the place of the next topic. */
export class MapOverlays {
  selectionRectangle: Rect | null = null;
  /** The topic under the pointer shows its fold sign. */
  hoveredTopic: Topic | null = null;
  /** Topics that are being dragged. They are drawn over all others. */
  draggedTopics: ReadonlySet<Topic> = new Set();
  /** What they would be dropped on. */
  dropTarget: Topic | null = null;
  /** Preview of the tie to a topic that is being drawn out. */
  tiePreview: Line | null = null;
  /** Preview of a relationship that is being drawn out. */
  relationshipPreview: Line | null = null;
  placeMark: Rect | null = null;
  /** Stays when `placeMark` is removed: content without a target is pasted there. */
  lastPlaceMark = new Rect(0, 0, 0, 0);

  /** Centre of the round menu of an item, and that item. */
  quickMenu: MapPoint | null = null;
  quickMenuItem: TopicParent | null = null;
  /** Whether the quick menu is at the right corner of its item, and not at the left one. */
  quickMenuRight = true;
  /** The quick menu in which the mouse has clicked a button, until the mouse leaves it. */
  clickedMenu: ClickedMenu | null = null;
  /** The button under the pointer; likewise for the other menus. */
  quickMenuAction = QuickMenuAction.none;
  /** The dot that takes a topic off its parent, and that topic. */
  tieMenu: MapPoint | null = null;
  tieMenuTopic: Topic | null = null;
  /** The topic that carries the menu of web content, wherever it goes. */
  lookupMenu: Topic | null = null;
  lookupMenuAction = LookupMenuAction.none;
  /** The toolbar of the viewer is shown. */
  readerMenu = false;
  readerMenuAction = ReaderMenuAction.none;
  /** The rings around the place where a topic was dropped on another. */
  reParentMenu: MapPoint | null = null;
  /** The picture that is being resized. */
  resizeImageMenu: Rect | null = null;

  /** The map is being presented: nothing shows as selected. */
  isPresented = false;
  /** Everything is veiled except the last selected topic, or what the lens flies over. */
  focusLens = false;
  focusLensCenter: MapPoint | null = null;
  focusLensSize: Size | null = null;
}

/** The overlays that change how the map's items are drawn. All others lie over the items. */
const IN_ITEMS: ReadonlySet<PropertyKey> = new Set<keyof MapOverlays>([
  'hoveredTopic',
  'draggedTopics',
  'dropTarget',
  'isPresented',
]);

/** Requests a new frame whenever one of the fields changes. */
export const watchedOverlays = (map: MindMap): MapOverlays =>
  new Proxy(new MapOverlays(), {
    set(overlays, name, value) {
      const hasChanged = Reflect.get(overlays, name) !== value;
      Reflect.set(overlays, name, value);
      if (hasChanged && IN_ITEMS.has(name)) map.needsRender();
      else if (hasChanged) map.ports.frames.needsRenderOfView();
      return true;
    },
  });

export const closeQuickMenu = ({ overlays }: MindMap): void =>
  void Object.assign(overlays, {
    quickMenu: null,
    quickMenuItem: null,
    quickMenuAction: QuickMenuAction.none,
  });

export const closeTieMenu = ({ overlays }: MindMap): void =>
  void Object.assign(overlays, { tieMenu: null, tieMenuTopic: null });

/** Shows the tie to a topic that is being drawn out of an item. */
export function setTiePreview(map: MindMap, start: TopicParent | null, end: MapPoint | null): void {
  map.overlays.tiePreview =
    start && end ? new Line(start.getAnchorAt(start.getAnchor().angle(end)), end) : null;
}

/** Shows the relationship that is being drawn out of an item. */
export function setRelationshipPreview(map: MindMap, start: Connectable | null, end: MapPoint | null): void {
  map.overlays.relationshipPreview =
    start && end
      ? new Line(start.getOutgoingPoint(start.getOutgoingCenter().angle(end) - Math.PI / 2), end)
      : null;
}

/** Marks the place where the next floating topic would go, or no place. */
export function setPlaceMark(map: MindMap, place: Rect | null): void {
  map.overlays.placeMark = place;
  if (place) map.overlays.lastPlaceMark = place;
}

/** Half the size of the mark for the place of a new topic. */
const MARK = { x: 61, y: 16 };

/** Marks the place around a point, where the user has clicked. */
export const markPlace = (map: MindMap, { x, y }: MapPoint): void =>
  setPlaceMark(map, new Rect(x - MARK.x, y - MARK.y, 2 * MARK.x, 2 * MARK.y));

/** Where content goes that is pasted onto nothing. */
export const getPastePoint = (map: MindMap): MapPoint => map.overlays.lastPlaceMark.getCenter();
