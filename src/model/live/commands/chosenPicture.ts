/** What the user has chosen: a picture, or one of a built-in set by its identifier. */
import { GuidD } from '../../../foundation/guid.ts';
import type { IImage } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';

/** This identifier chooses a random picture of a built-in set. */
const ANY = GuidD.from('{A41A4863-557C-468C-B4E4-49D15A23E29B}');

/** A built-in set, as the map's own resources. */
export interface BuiltIn<P> {
  none(map: PMapDocument): P;
  any(map: PMapDocument): P | undefined;
  byId(id: GuidD, map: PMapDocument): P | undefined;
}

/** A picture, or the identifier of a built-in one; an unknown identifier chooses nothing. */
export function chosenPicture<P extends object>(
  map: PMapDocument,
  choice: GuidD | P,
  builtIn: BuiltIn<P>,
): P | undefined {
  if (typeof choice === 'object') return choice;
  if (GuidD.isEmpty(choice)) return builtIn.none(map);
  return choice === ANY ? builtIn.any(map) : builtIn.byId(choice, map);
}

/** How long a new picture takes to replace an old one on the map, in milliseconds. */
const EXCHANGE_MS = 650;

interface Choice {
  readonly picture: IImage;
  readonly topics: readonly PTopic[];
  readonly time: number;
}

/** The last choice for the topics of each map, until anything else changes. */
const lastChoices = new WeakMap<PMapDocument, Choice>();

/**
 * Runs the work, unless the same picture was chosen for the same topics and may still be fading in: this is the second click of
 * a double click.
 */
export function chooseOnce(
  map: PMapDocument,
  picture: IImage,
  topics: readonly PTopic[],
  work: () => void,
): void {
  const last = lastChoices.get(map);
  const time = map.ports.surroundings.clock.now();
  const isSame =
    last?.picture === picture &&
    last.topics.length === topics.length &&
    last.topics.every((topic, i) => topic === topics[i]);
  if (isSame && time - last.time < EXCHANGE_MS) return;
  work();
  lastChoices.set(map, { picture, topics, time });
  const forget = map.journal.onChange(() => {
    lastChoices.delete(map);
    forget();
  });
}
