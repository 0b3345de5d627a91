/** Pages of an earlier version have left behind places on the map. This turns them into ways from the topics' parents. */
import { Guid } from '../../foundation/guid.ts';
import type { Written } from '../conflicts/replaced.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import { ORIGIN, readCorner, textOfWay, wayBetween } from '../places/places.ts';
import {
  ASPECT,
  MAP_ID,
  placeBeside,
  readKey,
  readValue,
  type SharedValue,
  type SharedValues,
  textOfKey,
  textOfValue,
} from '../values.ts';

type Left = ReadonlyMap<string, Written>;

export function withWays(left: Left, values: SharedValues, updater: MapUpdater): Left {
  const leftOf = (id: Guid, aspect: string): SharedValue | undefined =>
    readValue(left.get(textOfKey({ id, aspect }))?.text);
  const hostOf = (id: Guid) => {
    const [host] = leftOf(id, ASPECT.parent)?.text?.split(';') ?? [];
    return host ? Guid.from(host) : updater.hostOf(id);
  };
  const spotOf = (id: Guid) =>
    id === MAP_ID ? ORIGIN : (readCorner(leftOf(id, ASPECT.at)?.text) ?? updater.places.spotOnMap(id));
  const asWay = ([key, written]: [string, Written]): [string, Written] => {
    const thing = readKey(key);
    const value = thing?.aspect === ASPECT.at ? readValue(written.text) : undefined;
    // Others may have moved the topic since.
    if (!thing || !value || (values.get(thing)?.time ?? 0) >= value.time) return [key, written];
    const host = hostOf(thing.id);
    const [from, to] = [spotOf(host), readCorner(value.text)];
    if (!from || !to) return [key, written];
    const text = textOfValue({ ...value, text: textOfWay(wayBetween(from, to)) });
    return [textOfKey({ id: thing.id, aspect: placeBeside(host) }), { ...written, text }];
  };
  return new Map([...left].map(asWay));
}
