/** Questions and commands by which a native host leads its user through the map, for instance in a tour of its own. */
import { GuidD } from '../foundation/guid.ts';
import type { MapPoint } from '../foundation/point.ts';
import type { IMapItem } from '../model/live/item.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { selectAll, selectionClear, selectOnly } from '../model/live/selection.ts';
import type { Editor } from './editor.ts';

type QueryParts = Pick<Editor, 'controller' | 'hands' | 'settings' | 'view'>;

/** Answers the members that tell more, or nothing when the map has no answer. Places are in page pixels. */
type Query = (map: PMapDocument, value: string, parts: QueryParts) => object | null;

const NO_ITEM = { id: GuidD.empty };

function onPage(map: PMapDocument, point: MapPoint, { view }: QueryParts): { x: number; y: number } {
  const { x, y } = view.viewportOf(map).transform(point);
  return { x, y };
}

/** Menus are larger after an action by finger. */
const menuLength = (length: number, { settings }: QueryParts) =>
  length / (settings.actionWasFinger ? settings.fingerScaleFactor : 1);

/** The item becomes the only selected one, or nothing is selected. */
function select(map: PMapDocument, item: IMapItem | null): object | null {
  selectOnly(map, item);
  map.needsRender();
  return item && { id: item.guID };
}

const QUERIES: Readonly<Record<string, Query>> = {
  getQuickMenuGeometry(map, _value, parts) {
    const { quickMenu, quickMenuRight } = map.overlays;
    if (!quickMenu) return null;
    const r = menuLength(parts.settings.quickMenuRadius, parts);
    return { ...onPage(map, quickMenu, parts), r, right: Number(quickMenuRight) };
  },
  getReParentMenuGeometry(map, _value, parts) {
    const { reParentMenu } = map.overlays;
    if (!reParentMenu) return null;
    const width = menuLength(parts.settings.reParentMenuRadius, parts);
    return { ...onPage(map, reParentMenu, parts), r1: 1.5 * width, r2: 2.5 * width };
  },
  selectCentralTopic(map, withMenu, { hands }) {
    const topic = map.central ?? map.floats[0] ?? null;
    const answer = select(map, topic);
    if (topic && withMenu === 'true') hands().machina.invoke('forceShowQuickMenu');
    return answer;
  },
  selectItemByID: (map, id) => select(map, map.getMapItemByUID(GuidD.from(id))),
  unSelectAll(map) {
    selectionClear(map);
    map.needsRender();
    return {};
  },
  /** Which kinds, as in "1,0,0": topics, relationships, boundaries. */
  selectAll(map, kinds) {
    const [topics, relationships, boundaries] = kinds.split(',').map((flag) => flag === '1');
    selectAll(map, topics ?? false, relationships ?? false, boundaries ?? false);
    map.needsRender();
    return {};
  },
};

/** What queries answer in place of an item that is not there. */
const MISSING: Readonly<Record<string, object>> = {
  selectCentralTopic: NO_ITEM,
  selectItemByID: NO_ITEM,
};

/** `ok` is 1 when it was done, 0 when the map had no answer, and -1 without a map or for an unknown name. */
export function answerQuery(parts: QueryParts, name = '', value = ''): object {
  const query = Object.hasOwn(QUERIES, name) ? QUERIES[name] : undefined;
  const map = parts.controller.activeMap;
  if (!query || !map) return { name, value, ok: -1 };
  const answer = query(map, value, parts);
  return { name, value, ok: answer ? 1 : 0, ...(answer ?? MISSING[name]) };
}
