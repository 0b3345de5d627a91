/**
 * Calls that the entry point `function` takes by name. By most of them, a native host leads its user through the map, for instance
 * in a tour of its own.
 */
import { type MapPoint, Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { Guid } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import { later } from '../../foundation/timers.ts';
import { TWO_TAPS } from '../../interaction/input/gesture.ts';
import type { StateMachine } from '../../interaction/machine/stateMachine.ts';
import { areaOf, firstTopic, foldSignOnPage, itemOnPage } from '../../interaction/screenPlaces.ts';
import { itemAt } from '../../interaction/states/itemAt.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createFloatingTopic, createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { group } from '../../model/live/edit.ts';
import { isAlive, isRelationship, isTopic, type MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { closeQuickMenu } from '../../model/live/overlays.ts';
import { selectionClear, selectOnly, selectVisible } from '../../model/live/selection.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';

/** Returns what the answer contains besides `ok`, or null when the map has no answer. Places are in page pixels. */
type NamedCall = (map: MindMap, value: string, machine: StateMachine) => object | null;

const NONE = { id: Guid.empty };

const idOf = (item: MapObject | null) => item && { id: item.id };

const rectOf = (rect: Rect | null) => rect && { x: rect.x, y: rect.y, w: rect.width, h: rect.height };

function placeOf({ viewport }: StateMachine, point: MapPoint): { x: number; y: number } {
  const { x, y } = viewport.pageFromMap(point);
  return { x, y };
}

/** Reads the text of two numbers, a point on the page. */
function pointOnMap(text: string, { viewport }: StateMachine): MapPoint {
  const point: SurfacePoint = (Point.parseOptional(text) ?? new Point()).times(viewport.ratio);
  return viewport.mapFromSurface(point);
}

/** Menus are larger after an action by finger. */
const menuLength = (length: number, { actionWasFinger, fingerScaleFactor }: Settings) =>
  length / (actionWasFinger ? fingerScaleFactor : 1);

function select(map: MindMap, item: MapObject | null): object | null {
  selectOnly(map, item);
  return idOf(item);
}

const NAMED_CALLS = {
  getSelectedItemGeometry: ({ lastSelectedItem: item }) => item && rectOf(itemOnPage(item)),
  /** The place of the selected topic's parent. */
  getSelectedParentGeometry: ({ lastSelectedTopic: topic }) =>
    topic?.parentTopic ? rectOf(itemOnPage(topic.parentTopic)) : null,
  /** Moves the map out from under a panel that changes the selected item, and has this left, top, width and height. */
  showSelectedItemBeside({ lastSelectedItem: item }, cover, machine) {
    machine.isSelectionInPanel = true;
    const numbers = cover.split(',').map(Number);
    const area = item && areaOf(item);
    if (!area || !numbers.every(Number.isFinite)) return null;
    machine.viewport.uncover(area, new Rect(...numbers));
    return {};
  },
  /** To call when that panel has closed: moves the map back, unless the user has moved it or works on it. */
  moveMapBack(map, _value, machine) {
    const { viewport } = machine;
    const { settings } = machine.parts;
    machine.isSelectionInPanel = false;
    const changed = map.lastSelectedItem;
    const moveBack = () => {
      const item = map.lastSelectedItem ?? changed;
      const isBack = item && viewport.panMapBack(item.getAnchor());
      // A topic may have grown meanwhile.
      if (isBack && isTopic(item) && isAlive(item)) viewport.bringTopicIntoSight(item);
    };
    const afterPress = () => {
      if (!settings.actionDown && machine.isInState('IdleState')) moveBack();
    };
    // The press that closed the panel may begin a double tap: the map must not move before the second one.
    if (settings.actionDown) later(TWO_TAPS, afterPress);
    else moveBack();
    return {};
  },
  getSelectedItemCollapseGeometry: ({ lastSelectedTopic: topic }) => topic && rectOf(foldSignOnPage(topic)),
  getCentralTopicGeometry(map) {
    const topic = firstTopic(map);
    return topic && rectOf(itemOnPage(topic));
  },
  getQuickMenuGeometry({ overlays: { quickMenu, quickMenuRight }, ports: { settings } }, _value, machine) {
    if (!quickMenu) return null;
    const r = menuLength(settings.quickMenuRadius, settings);
    return { ...placeOf(machine, quickMenu), r, right: Number(quickMenuRight) };
  },
  getReParentMenuGeometry({ overlays: { reParentMenu }, ports: { settings } }, _value, machine) {
    if (!reParentMenu) return null;
    const width = menuLength(settings.reParentMenuRadius, settings);
    return { ...placeOf(machine, reParentMenu), r1: 1.5 * width, r2: 2.5 * width };
  },

  /** `submitNotes` and `changeLinks` take these ids, for when the selection has changed before a text is submitted. */
  getSelectedTopicIDs: ({ selectedTopics }) => ({ ids: selectedTopics.map(({ id }) => id) }),

  getSelectedTopicText: ({ lastSelectedTopic: topic }) => topic && { text: topic.text.getValue() },

  selectCentralTopic(map, withMenu, machine) {
    const topic = firstTopic(map);
    const answer = select(map, topic);
    if (topic && withMenu === 'true') machine.invoke('forceShowQuickMenu');
    return answer;
  },
  selectItemByID: (map, id) => select(map, map.getItem(Guid.from(id))),
  unSelectAll(map) {
    selectionClear(map);
    return {};
  },
  /** `kinds` has a flag each for topics, relationships and boundaries, as in "1,0,0". */
  selectAll(map, kinds) {
    const flags = kinds.split(',');
    const wanted = [map.topics, map.relationships, map.boundaries].filter((_, index) => flags[index] === '1');
    selectVisible(map, wanted.reverse().flat());
    return {};
  },
  /** Tells which item is at a point; the map itself where there is none. */
  hitTest(map, point, machine) {
    const { id, itemType } = itemAt(map, pointOnMap(point, machine)) ?? map;
    return { id, itemType };
  },

  addTopicWithPosition(map, point, machine) {
    const create = () => createTopicForUser(map, NewTopicKind.child, pointOnMap(point, machine));
    const topic = machine.addForUser(create, { isPointedAt: true });
    closeQuickMenu(map);
    return idOf(topic);
  },
  /** Adds a relationship from the last selected item to the item at the point, or to a new topic there. */
  addRelationWithPosition(map, text, machine) {
    const point = pointOnMap(text, machine);
    const start = map.lastSelectedItem;
    const hit = itemAt(map, point);
    if (hit && !isRelationship(hit)) {
      const relationship = createRelationship(map, start, hit);
      selectOnly(map, hit);
      closeQuickMenu(map);
      return relationship && { ...idOf(relationship), floating: 0, floatingId: Guid.empty };
    }
    const [relationship, topic] = group(map, () => {
      const floating = createFloatingTopic(map, point);
      return [createRelationship(map, start, floating), floating] as const;
    });
    machine.addForUser(() => topic, { isPointedAt: true });
    closeQuickMenu(map);
    return {
      ok: Number(relationship !== null),
      ...(idOf(relationship) ?? NONE),
      floating: 1,
      floatingId: topic.id,
    };
  },
} satisfies Readonly<Record<string, NamedCall>>;

export type NamedCalls = typeof NAMED_CALLS;

/** What the answer contains when a call finds or makes no item. */
const MISSING: Readonly<Record<string, object>> = {
  selectCentralTopic: NONE,
  selectItemByID: NONE,
  addTopicWithPosition: NONE,
  addRelationWithPosition: { ...NONE, floating: 0, floatingId: Guid.empty },
};

/** `ok` is 1 when it was done, 0 when the map had no answer, and -1 without a map or for an unknown name. */
export function callByName(map: MindMap | null, machine: () => StateMachine, name = '', value = ''): object {
  const calls: Readonly<Record<string, NamedCall>> = NAMED_CALLS;
  const call = Object.hasOwn(calls, name) ? calls[name] : undefined;
  if (!call || !map) return { name, value, ok: -1 };
  const answer = call(map, value, machine());
  return { name, value, ok: answer ? 1 : 0, ...(answer ?? MISSING[name]) };
}
