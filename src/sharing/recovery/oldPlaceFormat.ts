/** Pages of an earlier version have left behind places on the map. This turns them into offsets from the topics' parents. */
import { Guid } from '../../foundation/guid.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import { ORIGIN, offsetBetween, readCorner, textOfOffset } from '../places/offsets.ts';
import {
  ASPECT,
  MAP_ID,
  placeAspect,
  readKey,
  readValue,
  type SharedValue,
  type SharedValues,
  textOfKey,
  textOfValue,
} from '../values.ts';
import type { UnsentValue, UnsentValues } from './unsentInMemory.ts';

export function withOffsets(left: UnsentValues, values: SharedValues, updater: MapUpdater): UnsentValues {
  const leftBehind = (id: Guid, aspect: string): SharedValue | undefined =>
    readValue(left.get(textOfKey({ id, aspect }))?.text);
  const parentOf = (id: Guid) => {
    const [parent] = leftBehind(id, ASPECT.parent)?.text?.split(';') ?? [];
    return parent ? Guid.from(parent) : updater.parentOf(id);
  };
  const spotOf = (id: Guid) =>
    id === MAP_ID
      ? ORIGIN
      : (readCorner(leftBehind(id, ASPECT.placeOnMap)?.text) ?? updater.places.spotOnMap(id));
  const asOffset = ([key, written]: [string, UnsentValue]): [string, UnsentValue] => {
    const valueKey = readKey(key);
    const value = valueKey?.aspect === ASPECT.placeOnMap ? readValue(written.text) : undefined;
    // Others may have moved the topic since.
    if (!valueKey || !value || (values.get(valueKey)?.time ?? 0) >= value.time) return [key, written];
    const parent = parentOf(valueKey.id);
    const [from, to] = [spotOf(parent), readCorner(value.text)];
    if (!from || !to) return [key, written];
    const text = textOfValue({ ...value, text: textOfOffset(offsetBetween(from, to)) });
    return [textOfKey({ id: valueKey.id, aspect: placeAspect(parent) }), { ...written, text }];
  };
  return new Map([...left].map(asOffset));
}
