/** What a person sees of a map, for comparing two copies of it, or one before and after. */
import { isBoundary, isRelationship, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { MindMap } from '../../model/live/map.ts';
import { partsOf } from '../../model/live/propertyCells.ts';
import { asOthersSeeIt } from '../../model/live/visibility.ts';
import { cellOf } from '../../model/properties/cell.ts';
import { ValueType } from '../../model/properties/fieldKinds.ts';

/** By item and property. Places are numbers, all else is text. */
export type MapState = ReadonlyMap<string, string | number>;

interface Comparison {
  /** Whether the order of every list counts. Between the copies of two people, only that of subtopics has to be the same. */
  withOrder: boolean;
}

/** Identifiers, which nobody sees, and what is compared in another way: places, control points and the order of properties. */
const NOT_SEEN = /^(guid|orderIndex|posReal|posDesired|freeDesired|control[12](polar)?)$/;

/** A branch that is only kept unfolded on one page counts as folded there, too. */
export const stateOf = (map: MindMap, comparison: Comparison = { withOrder: true }): MapState =>
  asOthersSeeIt(map, () => readState(map, comparison));

function readState(map: MindMap, { withOrder }: Comparison): MapState {
  const state = new Map<string, string | number>();
  const list = (items: readonly { id: string }[]) => {
    const names = items.map(({ id }) => id);
    return (withOrder ? names : names.toSorted()).join(' ');
  };
  const values = (name: string, item: MapObject) => {
    partsOf(item).forEach(([part, fields], owner) => {
      for (const [key, { place, code }] of Object.entries(fields)) {
        if (place === 'stored' || code === ValueType.dateTime || NOT_SEEN.test(key)) continue;
        state.set(`${name} ${key}${owner || ''}`, String(cellOf(part, key)?.getValue()));
      }
    });
  };
  const lists = (name: string, item: MapItem) => {
    state.set(`${name} callouts`, list(item.callouts));
    if (isTopic(item)) {
      state.set(`${name} parent`, item.parent?.id ?? 'none');
      state.set(`${name} children`, item.children.map(({ id }) => id).join(' '));
      state.set(`${name} boundaries`, list(item.boundaries));
      state.set(`${name} icons`, list(item.icons));
      state.set(`${name} depth`, `${item.rootType} ${item.depth}`);
    } else if (isBoundary(item)) state.set(`${name} parents`, list(item.enclosed));
    else state.set(`${name} ends`, `${item.ref1.id} ${item.ref2.id}`);
  };
  const places = (name: string, item: MapItem) => {
    if (isTopic(item)) {
      state.set(`${name} x`, item.box.center.x);
      state.set(`${name} y`, item.box.center.y);
    } else if (isRelationship(item)) {
      for (const cp of [1, 2]) {
        const isAutomatic = (cp === 1 ? item.control1polar : item.control2polar).isAutomatic();
        state.set(`${name} handle ${cp}`, isAutomatic ? 'follows the ends' : 'stays');
        if (isAutomatic) continue;
        const { angle, distance } = item.bezier.getOffset(cp);
        state.set(`${name} angle ${cp}`, angle * 100);
        state.set(`${name} distance ${cp}`, distance);
      }
    }
  };

  values('map', map);
  for (const name of ['topics', 'relationships', 'boundaries', 'floats'] as const) {
    state.set(`map ${name}`, list(map[name]));
  }
  for (const item of [...map.topics, ...map.relationships, ...map.boundaries]) {
    const name = `${item.constructor.name} ${item.id}`;
    values(name, item);
    lists(name, item);
    places(name, item);
  }
  for (const [id, item] of map.customPropertiesById) {
    values(`custom property ${id}`, item);
    if (!(item instanceof CustomProperty)) continue;
    state.set(`custom property ${id} index`, String(item.list.items.indexOf(item)));
  }
  return state;
}

/** The differences in words. Places may differ by `tolerance`. */
export function differences(before: MapState, after: MapState, tolerance = 1): string[] {
  const keys = new Set([...before.keys(), ...after.keys()]);
  return [...keys].flatMap((key) => {
    const [a, b] = [before.get(key), after.get(key)];
    const isSame =
      typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) < tolerance + 0.01 : a === b;
    return isSame ? [] : [`${key}: ${a} became ${b}`];
  });
}
