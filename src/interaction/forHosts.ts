/**
 * For hosts and other programs: what they can do with the map that is shown, where they know it by another name than the editor,
 * or pass a place of an event. What isn't here has the same name in `commands` or in the viewport. Places where the page is to show
 * something beside the map are page points.
 */
import type { MapPoint, PagePoint, SurfacePoint } from '../foundation/geometry/point.ts';
import type { Rect } from '../foundation/geometry/rect.ts';
import {
  createCentralTopic,
  createFloatingTopic,
  createTopicForUser,
} from '../model/live/commands/createTopics.ts';
import {
  boundaryAt,
  relationshipAt,
  topicAt,
  topicBeneath,
  topicWithCollapseSignAt,
} from '../model/live/hitTests.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { type MapOverlays, markPlace, setPlaceMark } from '../model/live/overlays.ts';
import { type MoveDirection, selectNeighbour } from '../model/live/selectByKeys.ts';
import type { NewTopicKind } from '../model/properties/viewEnums.ts';
import { highlightReaderMenu } from '../view2d/menus/readerMenu.ts';
import { hitTestReParentMenu } from '../view2d/menus/reParentMenu.ts';
import { hitTestResizeImageMenu } from '../view2d/menus/resizeImageMenu.ts';
import { hitTestTieMenu } from '../view2d/menus/tieMenu.ts';
import { createFloating } from './commands.ts';
import type { StateMachine } from './machine/stateMachine.ts';

export function namesForHosts(machine: StateMachine) {
  const { commands, parts } = machine;
  const show = (overlays: Partial<MapOverlays>) => void Object.assign(machine.map.overlays, overlays);
  const onMap = (point: SurfacePoint): MapPoint => machine.viewport.mapFromSurface(point);
  const onPage = (point: MapPoint): PagePoint => machine.viewport.pageFromMap(point);
  const at =
    <R>(test: (map: MindMap, point: MapPoint) => R) =>
    (point: SurfacePoint) =>
      test(machine.map, onMap(point));
  const createTopic = (kind: NewTopicKind, point?: SurfacePoint | null): Topic | null =>
    createTopicForUser(machine.map, kind, point && onMap(point));

  return {
    getTopic: at(topicAt),
    getTopicBeneath: (topic: Topic, point: SurfacePoint) => topicBeneath(topic, onMap(point)),
    getRelationship: at(relationshipAt),
    getBoundary: at(boundaryAt),
    getCollapseTopic: at(topicWithCollapseSignAt),
    tryTapInsideTopicE: (topic: Topic, point: SurfacePoint) => topic.box.indicatorAt(onMap(point)),
    getTopicPositionTL: ({ box }: Topic) => onPage(box.position),
    getLastSelectedBalloonable: () => machine.map.lastSelectedItem,
    keyboardMove: (direction: MoveDirection) => selectNeighbour(machine.map, direction),

    createTopic,
    createFloating(point?: SurfacePoint | null): Topic {
      const topic = point ? createFloatingTopic(machine.map, onMap(point)) : createFloating(machine.map);
      setPlaceMark(machine.map, null);
      return topic;
    },
    /** In a map without a central topic, creates that one if a place is marked. */
    createCentralOrTopic(kind: NewTopicKind, point?: SurfacePoint | null): Topic | null {
      const mark = machine.map.overlays.placeMark;
      setPlaceMark(machine.map, null);
      if (mark && !machine.map.central) return createCentralTopic(machine.map, mark.getCenter());
      return createTopic(kind, point);
    },
    /** Returns the same as `getPlaceHolder`. */
    setPlaceHolder(point: SurfacePoint | null): PagePoint | null {
      if (point) markPlace(machine.map, onMap(point));
      else setPlaceMark(machine.map, null);
      return this.getPlaceHolder();
    },
    /** The left top corner of the mark. */
    getPlaceHolder(): PagePoint | null {
      const mark = machine.map.overlays.placeMark;
      return mark && onPage(mark.topLeft);
    },
    startRelation: () => commands.addRelationship(machine.map),
    setRelationshipCP: (relationship: Relationship, cp: 1 | 2, point: SurfacePoint) =>
      void relationship.setControlPoint(cp, onMap(point)),

    hitTestTieMenu: at(hitTestTieMenu),
    hitTestReParentMenu: at(hitTestReParentMenu),
    hitTestResizeImageMenu: at(hitTestResizeImageMenu),
    hitTestReaderMenu: (point: SurfacePoint) =>
      highlightReaderMenu(machine.map, point.dividedBy(machine.viewport.ratio)),
    getQuickMenuPos: () => machine.map.overlays.quickMenu,
    setQuickMenuPos: (place: MapPoint | null) => show({ quickMenu: place }),
    setTieMenuPos: (place: MapPoint | null) => show({ tieMenu: place }),
    setReParentMenuPos: (place: MapPoint | null) => show({ reParentMenu: place }),
    setResizeImageMenuRect: (place: Rect | null) => show({ resizeImageMenu: place }),
    updateToolTipPosition(point: SurfacePoint | null): void {
      if (point) parts.view.toolTip.update(point, machine.map, onMap(point));
      else parts.view.toolTip.hide();
    },

    transform: onPage,
    inverseTransform: onMap,
    zoomMap: (steps: number, at: SurfacePoint) => machine.viewport.zoomMap(steps, onMap(at)),
    zoomMapAnimate: (steps: number, at: SurfacePoint) => machine.viewport.zoomMapAnimate(steps, onMap(at)),
    zoomMapRemember: (center: SurfacePoint) => machine.viewport.zoomMapRemember(onMap(center)),

    changeMultiSelectionState(isOn: boolean): void {
      if (isOn) machine.go('MultiSelectionState');
      else machine.goIdle();
    },
    get isFocusLensShown(): boolean {
      return machine.presentation === 'FocusLensState';
    },
    get isAnimateCreation(): boolean {
      return machine.presentation === 'AnimateCreationState';
    },
    get isOscillateShown(): boolean {
      return machine.presentation === 'OscillateState';
    },
    oscillateEnter: () => commands.sway(),
    oscillateLeave: () => commands.globalPresentationLeave(machine.map),
    /** While the user goes on with the map. */
    playCreation: () => parts.replays.creation(machine.map),
    playMatrices: () => commands.presentationPlay(machine.map),
    stopMatrices: () => commands.presentationStop(machine.map),
  };
}
