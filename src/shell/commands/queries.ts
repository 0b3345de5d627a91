/** Questions and commands by which a native host leads its user through the map, for instance in a tour of its own. */
import { type MapPoint, Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { Guid } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import { later } from '../../foundation/timers.ts';
import { TWO_TAPS } from '../../interaction/input/gesture.ts';
import { areaOf, collapseSignOnPage, firstTopic, itemOnPage } from '../../interaction/screenPlaces.ts';
import { itemAt } from '../../interaction/states/itemAt.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { group } from '../../model/live/edit.ts';
import { isAlive, isRelationship, isTopic, type MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectAll, selectionClear, selectOnly } from '../../model/live/selection.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import type { Hands } from '../hands.ts';

/** What the queries use besides the map. */
export interface Guide extends Pick<Hands, 'machine' | 'viewCommands'> {
  readonly settings: Settings;
  /** Surface pixels for each page pixel. */
  readonly ratio: number;
}

/** Returns what the answer contains besides `ok`, or null when the map has no answer. Places are in page pixels. */
type Query = (map: MindMap, value: string, guide: Guide) => object | null;

const NONE = { id: Guid.empty };

const idOf = (item: MapObject | null) => item && { id: item.id };

const rectOf = (rect: Rect | null) => rect && { x: rect.x, y: rect.y, w: rect.width, h: rect.height };

function placeOf({ viewCommands }: Guide, point: MapPoint): { x: number; y: number } {
  const { x, y } = viewCommands.transform(point);
  return { x, y };
}

/** Reads the text of two numbers, a point on the page. */
const surfacePoint = (text: string, { ratio }: Guide): SurfacePoint =>
  (Point.parseOptional(text) ?? new Point()).times(ratio);

/** Menus are larger after an action by finger. */
const menuLength = (length: number, { settings }: Guide) =>
  length / (settings.actionWasFinger ? settings.fingerScaleFactor : 1);

function select({ viewCommands }: Guide, item: MapObject | null): object | null {
  selectOnly(viewCommands.map, item);
  return idOf(item);
}

/** Selects the new item, and lets the user type the text of a new topic if the settings say so. */
function finish({ viewCommands, machine }: Guide, item: MapObject | null, isNewTopic: boolean): void {
  selectOnly(viewCommands.map, item);
  if (isNewTopic) machine.parts.page.maybeOpenKeyboardWhenUserCreatedTopic();
  viewCommands.setQuickMenuPos(null);
}

const QUERIES = {
  getSelectedItemGeometry({ lastSelectedItem: item }, _value, { viewCommands }) {
    return item && rectOf(itemOnPage(viewCommands, item));
  },
  /** The place of the selected topic's parent. */
  getSelectedParentGeometry({ lastSelectedTopic: topic }, _value, { viewCommands }) {
    return topic?.parentTopic ? rectOf(itemOnPage(viewCommands, topic.parentTopic)) : null;
  },
  /** Moves the map out from under a panel that changes the selected item, and has this left, top, width and height. */
  showSelectedItemBeside({ lastSelectedItem: item }, cover, { viewCommands, machine }) {
    machine.isSelectionInPanel = true;
    const numbers = cover.split(',').map(Number);
    const area = item && areaOf(item);
    if (!area || !numbers.every(Number.isFinite)) return null;
    viewCommands.uncover(area, new Rect(...numbers));
    return {};
  },
  /** To call when that panel has closed: moves the map back, unless the user has moved it or works on it. */
  moveMapBack(map, _value, { viewCommands, machine, settings }) {
    machine.isSelectionInPanel = false;
    const changed = map.lastSelectedItem;
    const moveBack = () => {
      const item = map.lastSelectedItem ?? changed;
      const isBack = item && viewCommands.panMapBack(item.getAnchor());
      // A topic may have grown meanwhile.
      if (isBack && isTopic(item) && isAlive(item)) viewCommands.bringIntoSight(item);
    };
    const afterPress = () => {
      if (!settings.actionDown && machine.isInState('IdleState')) moveBack();
    };
    // The press that closed the panel may begin a double tap: the map must not move before the second one.
    if (settings.actionDown) later(TWO_TAPS, afterPress);
    else moveBack();
    return {};
  },
  getSelectedItemCollapseGeometry({ lastSelectedTopic: topic }, _value, { viewCommands }) {
    return topic && rectOf(collapseSignOnPage(viewCommands, topic));
  },
  getCentralTopicGeometry(map, _value, { viewCommands }) {
    const topic = firstTopic(map);
    return topic && rectOf(itemOnPage(viewCommands, topic));
  },
  getQuickMenuGeometry({ overlays: { quickMenu, quickMenuRight } }, _value, guide) {
    if (!quickMenu) return null;
    const r = menuLength(guide.settings.quickMenuRadius, guide);
    return { ...placeOf(guide, quickMenu), r, right: Number(quickMenuRight) };
  },
  getReParentMenuGeometry({ overlays: { reParentMenu } }, _value, guide) {
    if (!reParentMenu) return null;
    const width = menuLength(guide.settings.reParentMenuRadius, guide);
    return { ...placeOf(guide, reParentMenu), r1: 1.5 * width, r2: 2.5 * width };
  },

  /** `submitNotes` and `changeLinks` take these ids, for when the selection has changed before a text is submitted. */
  getSelectedTopicIDs: ({ selectedTopics }) => ({ ids: selectedTopics.map(({ id }) => id) }),

  getSelectedTopicText: ({ lastSelectedTopic: topic }) => topic && { text: topic.text.getValue() },

  selectCentralTopic(map, withMenu, guide) {
    const topic = firstTopic(map);
    const answer = select(guide, topic);
    if (topic && withMenu === 'true') guide.machine.invoke('forceShowQuickMenu');
    return answer;
  },
  selectItemByID: (map, id, guide) => select(guide, map.getItem(Guid.from(id))),
  unSelectAll(map) {
    selectionClear(map);
    return {};
  },
  /** `kinds` has a flag each for topics, relationships and boundaries, as in "1,0,0". */
  selectAll(map, kinds) {
    const [topics = false, relationships = false, boundaries = false] = kinds
      .split(',')
      .map((flag) => flag === '1');
    selectAll(map, topics, relationships, boundaries);
    return {};
  },
  /** Tells which item is at a point; the map itself where there is none. */
  hitTest(map, point, guide) {
    const { id, itemType } = itemAt(guide.viewCommands, surfacePoint(point, guide)) ?? map;
    return { id, itemType };
  },

  addTopicWithPosition(_map, point, guide) {
    const topic = guide.viewCommands.createTopic(NewTopicKind.child, surfacePoint(point, guide));
    finish(guide, topic, topic !== null);
    return idOf(topic);
  },
  /** Adds a relationship from the last selected item to the item at the point, or to a new topic there. */
  addRelationWithPosition(map, text, guide) {
    const { viewCommands } = guide;
    const point = surfacePoint(text, guide);
    const start = map.lastSelectedItem;
    const hit = itemAt(viewCommands, point);
    if (hit && !isRelationship(hit)) {
      const relationship = createRelationship(map, start, hit);
      finish(guide, hit, false);
      return relationship && { ...idOf(relationship), floating: 0, floatingId: Guid.empty };
    }
    const [relationship, topic] = group(map, () => {
      const floating = viewCommands.createFloating(point);
      return [createRelationship(map, start, floating), floating] as const;
    });
    finish(guide, topic, true);
    return {
      ok: Number(relationship !== null),
      ...(idOf(relationship) ?? NONE),
      floating: 1,
      floatingId: topic.id,
    };
  },
} satisfies Readonly<Record<string, Query>>;

export type Queries = typeof QUERIES;

/** What the answer contains when a query finds or makes no item. */
const MISSING: Readonly<Record<string, object>> = {
  selectCentralTopic: NONE,
  selectItemByID: NONE,
  addTopicWithPosition: NONE,
  addRelationWithPosition: { ...NONE, floating: 0, floatingId: Guid.empty },
};

/** `ok` is 1 when it was done, 0 when the map had no answer, and -1 without a map or for an unknown name. */
export function answerQuery(map: MindMap | null, guide: () => Guide, name = '', value = ''): object {
  const queries: Readonly<Record<string, Query>> = QUERIES;
  const query = Object.hasOwn(queries, name) ? queries[name] : undefined;
  if (!query || !map) return { name, value, ok: -1 };
  const answer = query(map, value, guide());
  return { name, value, ok: answer ? 1 : 0, ...(answer ?? MISSING[name]) };
}
