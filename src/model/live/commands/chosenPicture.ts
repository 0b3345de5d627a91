/** What the user has chosen: a picture, or one of a built-in set by its identifier. */
import { Guid } from '../../../foundation/guid.ts';
import type { PictureResource } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';

/** This identifier chooses a random picture of a built-in set. */
const ANY_PICTURE = Guid.from('{A41A4863-557C-468C-B4E4-49D15A23E29B}');

/** A built-in set, as the map's own resources. */
export interface BuiltIn<P> {
  none(map: MindMap): P;
  any(map: MindMap): P | undefined;
  byId(id: Guid, map: MindMap): P | undefined;
}

/** A picture, or the identifier of a built-in one; an unknown identifier chooses nothing. */
export function chosenPicture<P extends object>(
  map: MindMap,
  choice: Guid | P,
  builtIn: BuiltIn<P>,
): P | undefined {
  if (typeof choice === 'object') return choice;
  if (Guid.isEmpty(choice)) return builtIn.none(map);
  return choice === ANY_PICTURE ? builtIn.any(map) : builtIn.byId(choice, map);
}

/** How long a new picture takes to replace an old one on the map, in milliseconds. */
const EXCHANGE_MS = 650;

interface Choice {
  readonly picture: PictureResource;
  readonly topics: readonly Topic[];
  readonly time: number;
}

/** The last choice for the topics of each map, until anything else changes. */
const lastChoices = new WeakMap<MindMap, Choice>();

/**
 * Runs the work, unless the same picture was chosen for the same topics and may still be fading in: this is the second click of
 * a double click.
 */
export function chooseOnce(
  map: MindMap,
  picture: PictureResource,
  topics: readonly Topic[],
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
