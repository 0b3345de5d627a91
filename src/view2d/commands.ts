/**
 * What the interaction states, hosts and other programs can do with the map that is shown. Points come from events, so they
 * are surface points. Places where the page is to show something beside the map are returned as page points.
 */
import { type MapPoint, type PagePoint, Point, type SurfacePoint } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { pasteSelected } from '../model/live/clipboard/paste.ts';
import { createRelationship } from '../model/live/commands/createLines.ts';
import {
  createCentralTopic,
  createFloatingInMiddle,
  createFloatingNear,
  createFloatingTopic,
  createTopicForUser,
} from '../model/live/commands/createTopics.ts';
import {
  boundaryAt,
  handleAt,
  isOnLabel,
  isOnLine,
  nearestTopicAt,
  relationshipAt,
  topicAt,
  topicBeneath,
  topicWithCollapseSignAt,
} from '../model/live/hitTests.ts';
import { type Connectable, isMapItem, type TopicHost } from '../model/live/item.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { extendSelection, keyboardMove, type MoveDirection, selectLine } from '../model/live/keyboardMove.ts';
import type { MindMap } from '../model/live/map.ts';
import { getPlaceMark, setPlaceMark, setRelationshipPreview, setTiePreview } from '../model/live/overlays.ts';
import { selectOnly } from '../model/live/selection.ts';
import type { LookupMenuAction, NewTopicKind } from '../model/properties/viewEnums.ts';
import type { MindMapView } from './mapView.ts';
import { hideLookupMenu, hitTestLookupMenu, offerLookupMenu } from './menus/lookupMenu.ts';
import { hitTestQuickMenu, showQuickMenuNear, showQuickMenuOf } from './menus/quickMenu.ts';
import { hitTestReaderMenu } from './menus/readerMenu.ts';
import { hitTestReParentMenu } from './menus/reParentMenu.ts';
import { hitTestResizeImageMenu } from './menus/resizeImageMenu.ts';
import { hitTestTieMenu, showTieMenuNear } from './menus/tieMenu.ts';
import { type CommandParts, createPresentingCommands } from './presentingCommands.ts';

/** Functions of the map and a point on it. They become commands that take a surface point only. */
const AT_POINT = {
  getTopic: topicAt,
  getMeantTopic: nearestTopicAt,
  getRelationship: relationshipAt,
  getBoundary: boundaryAt,
  getCollapseTopic: topicWithCollapseSignAt,
  getHandle: handleAt,
  isOnLabel,
  isOnLine,
  hitTestLookupMenu,
  hitTestTieMenu,
  hitTestReParentMenu,
  hitTestResizeImageMenu,
};

type AtPoint<T> = {
  [N in keyof T]: T[N] extends (map: MindMap, point: MapPoint) => infer R
    ? (point: SurfacePoint) => R
    : never;
};

/** Half the size of the mark for the place of a new topic. */
const PLACE = { x: 61, y: 16 };

export type ViewCommands = ReturnType<typeof createCommands>;

type ShownView = Pick<MindMapView, 'map' | 'ratio' | 'toolTip' | 'viewportOf'>;

export function createCommands(view: ShownView, parts: CommandParts) {
  const { machine } = parts;
  const shownMap = (): MindMap => {
    if (!view.map) throw new Error('No map is open');
    return view.map;
  };
  const viewport = () => view.viewportOf(shownMap());
  const onMap = (point: SurfacePoint): MapPoint => viewport().mapFromSurface(point);
  /** For topics that the user hasn't pointed at: they may be outside the window. */
  const inSight = <T extends Topic | null>(topic: T): T => {
    if (topic) viewport().bringIntoSight(topic.box.rect, topic.parentTopic?.box.rect);
    return topic;
  };

  // The result has the same names as the table, but the compiler can't see that.
  const hitTests = Object.fromEntries(
    Object.entries(AT_POINT).map(([name, test]) => [
      name,
      (point: SurfacePoint) => test(shownMap(), onMap(point)),
    ]),
  ) as AtPoint<typeof AT_POINT>;

  return {
    ...hitTests,
    ...createPresentingCommands(shownMap, parts),

    /** The map that is shown. */
    get map(): MindMap {
      return shownMap();
    },
    /** Surface pixels for each page pixel. */
    get ratio(): number {
      return view.ratio;
    },

    undo(): void {
      machine.quit();
      shownMap().stack.undo();
    },
    redo(): void {
      machine.quit();
      shownMap().stack.redo();
    },

    /** Calls back at every change of the selection, until the returned function is called. */
    onSelectionChanged(listener: () => void): () => void {
      const { selectionListeners } = shownMap();
      selectionListeners.add(listener);
      return () => selectionListeners.delete(listener);
    },
    /** Selects the nearest topic in a direction, as the arrow keys do. */
    keyboardMove(direction: MoveDirection): void {
      keyboardMove(shownMap(), direction);
      inSight(shownMap().lastSelectedTopic);
    },
    extendSelection(direction: MoveDirection): void {
      extendSelection(shownMap(), direction);
      inSight(shownMap().lastSelectedTopic);
    },
    /** Selects the next or the previous relationship or boundary. */
    goToLine(step: 1 | -1): void {
      const line = selectLine(shownMap(), step);
      if (line) viewport().bringIntoSight(line.getAnchorRect());
    },
    /** The topic on which `topic` would be dropped at this point. */
    getTopicBeneath: (topic: Topic, point: SurfacePoint) => topicBeneath(topic, onMap(point)),
    /** The indicator of the topic under a point, or its image. */
    tryTapInsideTopicE: (topic: Topic, point: SurfacePoint) => topic.box.indicatorAt(onMap(point)),

    /** Creates a floating topic at the point, or at the marked place, or else in the middle of the map. */
    createFloating(point?: SurfacePoint | null): Topic {
      const map = shownMap();
      const place = point ? onMap(point) : getPlaceMark(map)?.getCenter();
      setPlaceMark(map, null);
      return place ? createFloatingTopic(map, place) : inSight(createFloatingInMiddle(map));
    },
    createFloatingNear: (point: SurfacePoint): Topic => createFloatingNear(shownMap(), onMap(point)),
    /** Creates the first topic of an empty map, at the marked place or in the middle. */
    createCentral(): Topic {
      const map = shownMap();
      const mark = getPlaceMark(map);
      setPlaceMark(map, null);
      return inSight(createCentralTopic(map, mark?.getCenter() ?? new Point()));
    },
    createTopic(kind: NewTopicKind, point?: SurfacePoint | null): Topic | null {
      const topic = createTopicForUser(shownMap(), kind, point && onMap(point));
      return point ? topic : inSight(topic);
    },
    /** In a map without a central topic, creates that one if a place is marked. Otherwise the same as `createTopic`. */
    createCentralOrTopic(kind: NewTopicKind, point?: SurfacePoint | null): Topic | null {
      const map = shownMap();
      const mark = getPlaceMark(map);
      setPlaceMark(map, null);
      if (!map.central && mark) return createCentralTopic(map, mark.getCenter());
      return this.createTopic(kind, point);
    },
    /** Marks the place of a new topic around a point; null removes the mark. Returns the same as `getPlaceMark`. */
    setPlaceMark(point: SurfacePoint | null): PagePoint | null {
      const center = point && onMap(point);
      const mark = center && new Rect(center.x - PLACE.x, center.y - PLACE.y, 2 * PLACE.x, 2 * PLACE.y);
      setPlaceMark(shownMap(), mark);
      return this.getPlaceMark();
    },
    /** The left top corner of the mark. */
    getPlaceMark(): PagePoint | null {
      const mark = getPlaceMark(shownMap());
      return mark && viewport().pageFromMap(mark.topLeft);
    },
    /** Connects the two selected items. Unless there are exactly two, the user picks the other end. */
    startRelation(): void {
      const map = shownMap();
      const [start, end, ...others] = map.selectedItems.filter(isMapItem);
      if (start && end && others.length === 0) selectOnly(map, createRelationship(map, start, end) ?? end);
      else machine.go('HoverCreateRelationshipState');
    },
    setTiePreview: (start: TopicHost | null, end: SurfacePoint | null) =>
      setTiePreview(shownMap(), start, end && onMap(end)),
    setRelationshipPreview: (start: Connectable | null, end: SurfacePoint | null) =>
      setRelationshipPreview(shownMap(), start, end && onMap(end)),

    /** Returns the button of the quick menu under a point, and highlights it. */
    highlightQuickMenuButton(point: SurfacePoint) {
      const map = shownMap();
      map.overlays.quickMenuAction = hitTestQuickMenu(map, onMap(point));
      return map.overlays.quickMenuAction;
    },
    showQuickMenuNear: (point: SurfacePoint, previous: TopicHost | null, isTouch = false) =>
      showQuickMenuNear(shownMap(), onMap(point), isTouch, previous),
    showQuickMenuOf: <T extends TopicHost>(item: T): T => showQuickMenuOf(shownMap(), item),
    showTieMenuNear: (point: SurfacePoint, isTouch = false) =>
      showTieMenuNear(shownMap(), onMap(point), isTouch),
    /** The viewer's toolbar has a fixed place on the page, not on the map. */
    hitTestReaderMenu: (point: SurfacePoint) => hitTestReaderMenu(shownMap(), point.dividedBy(view.ratio)),
    /** The places of the menus, in map units; null hides a menu. */
    setQuickMenuPos(place: MapPoint | null): void {
      shownMap().overlays.quickMenu = place;
    },
    setTieMenuPos(place: MapPoint | null): void {
      shownMap().overlays.tieMenu = place;
    },
    setReParentMenuPos(place: MapPoint | null): void {
      shownMap().overlays.reParentMenu = place;
    },
    setResizeImageMenuRect(place: Rect | null): void {
      shownMap().overlays.resizeImageMenu = place;
    },
    offerLookupMenu: (action: LookupMenuAction) => offerLookupMenu(shownMap(), action),
    hideLookupMenu: () => hideLookupMenu(shownMap()),
    updateToolTipPosition(point: SurfacePoint | null): void {
      if (point) view.toolTip.update(point, shownMap(), onMap(point));
      else view.toolTip.hide();
    },
    blockToolTip: (milliseconds: number) => view.toolTip.blockedForTime(milliseconds),

    /** Returns a page point, while `inverseTransform` takes a surface point. */
    transform: (point: MapPoint): PagePoint => viewport().pageFromMap(point),
    inverseTransform: onMap,
    buildTransform: (origin?: MapPoint | null) => viewport().buildTransform(origin),
    bringIntoSight: inSight,
    /** Runs `work`, then brings the first topic that it has created into view, and the selected one. */
    showingNew<T>(work: () => T): T {
      const before = new Set(shownMap().topics);
      const result = work();
      inSight(shownMap().topics.find((topic) => !before.has(topic)) ?? null);
      inSight(shownMap().lastSelectedTopic);
      return result;
    },
    pasteSelected(): void {
      this.showingNew(() => pasteSelected(shownMap()));
    },
    offsetIntoSight: (area: Rect) => viewport().offsetIntoSight(area),
    /** Moves the view until an area of the map isn't covered by something on the page (`cover`). */
    uncover: (area: Rect, cover: Rect) => viewport().uncover(area, cover),
    bringAreaIntoSight: (area: Rect) => viewport().bringIntoSight(area),
    /** Whether the user wants less motion: the view then jumps, and nothing flies. */
    wantsLessMotion: () => viewport().wantsLessMotion(),
    panMap: (offset: MapPoint) => viewport().panMap(offset),
    panNearEdge: (point: SurfacePoint) => viewport().panNearEdge(point),
    panToText: (text: MapPoint, middle: MapPoint): PagePoint => viewport().panToText(text, middle),
    makeRoomForText: (text: MapPoint, hasScreenKeyboard: boolean): PagePoint =>
      viewport().makeRoomForText(text, hasScreenKeyboard),
    panMapBack: (seen: MapPoint) => viewport().panMapBack(seen),
    centerMapAt: (place: MapPoint) => viewport().centerMapAt(place),
    /** Positive steps enlarge; `at` stays in place. */
    zoomMap: (steps: number, at: SurfacePoint) => viewport().zoomMap(steps, onMap(at)),
    zoomAtMiddle: (steps: number) => viewport().zoomMapAnimate(steps, viewport().visibleArea.getCenter()),
    zoomMapRemember: (center: SurfacePoint) => viewport().zoomMapRemember(onMap(center)),
    zoomMapPinch: (factor: number) => viewport().zoomMapPinch(factor),
    resetMatrix: () => viewport().resetMatrix(),
    fitWholeMap: () => viewport().fitWholeMap(),

    // For hosts and other programs: nothing in the editor calls what follows.

    /** For a button that selects several items. */
    changeMultiSelectionState(isOn: boolean): void {
      if (isOn) machine.go('MultiSelectionState');
      else machine.goIdle();
    },
    /** The left top corner of a topic. */
    getTopicPositionTL: ({ box }: Topic): PagePoint => viewport().pageFromMap(box.position),
    /** The last selected item: callouts can hang on it. */
    getLastSelectedBalloonable: (): TopicHost | null => shownMap().lastSelectedItem,
    getQuickMenuPos: (): MapPoint | null => shownMap().overlays.quickMenu,
    setRelationshipCP: (relationship: Relationship, cp: 1 | 2, point: SurfacePoint) =>
      void relationship.setControlPoint(cp, onMap(point)),
    zoomMapAnimate: (steps: number, at: SurfacePoint) => viewport().zoomMapAnimate(steps, onMap(at)),
    /** Radians, as for the skews. */
    rotateMap: (angle: number) => viewport().rotateMap(angle),
    skewMapX: (angle: number) => viewport().skewMapX(angle),
    skewMapY: (angle: number) => viewport().skewMapY(angle),
    resetMatrixSkewRotate: () => viewport().resetMatrixSkewRotate(),
  };
}
