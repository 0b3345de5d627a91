import { expect, test } from 'vitest';
import { Guid } from '../foundation/guid.ts';
import { gameSeeds, SeededRandom } from '../history/testing/draw.ts';
import { storedFullMap, styledMap } from '../history/testing/maps.ts';
import { openWithHistory } from '../history/testing/openWithHistory.ts';
import { letTimePass, playRandomly, type Turn, takeTurn } from '../history/testing/randomGame.ts';
import type { MindMap } from '../model/live/map.ts';
import { boxWithImage } from '../model/live/measures/boxWithImage.ts';
import { movesTopics } from '../model/properties/edits.ts';
import { asStored, Party } from './testing/party.ts';
import { MAP_ID, placeAspect, readValue, textOfKey } from './values.ts';

const seeds = gameSeeds(0, 5);

/** Places are stored as whole numbers, so boxes that stood beside each other may come to overlap by less than one. */
const HALF_A_UNIT = 0.5;

/** Pairs of topics of which one covers the other, or will when its picture is loaded. */
function coveringOn({ topics }: MindMap): string[] {
  const shown = topics
    .filter(({ isVisible }) => isVisible)
    .map((topic) => ({ id: topic.id, box: boxWithImage(topic).grownBy(-HALF_A_UNIT) }));
  return shown.flatMap((topic) =>
    shown
      .filter(({ id, box }) => id < topic.id && box.isIntersecting(topic.box))
      .map(({ id }) => `${id} ${topic.id}`),
  );
}

/** Pairs that may stay on each other, as people have put both topics there by hand. */
function putByTwo({ guests, room }: Party): string[] {
  const values = new Map(room.values);
  return guests.flatMap(({ opened: { map } }) => {
    const isByHand = (id: string) => {
      const parent = map.getTopic(Guid.from(id))?.parentTopic?.id ?? MAP_ID;
      const place = textOfKey({ id: Guid.from(id), aspect: placeAspect(parent) });
      return movesTopics(readValue(values.get(place))?.kind ?? 0);
    };
    return coveringOn(map).filter((pair) => pair.split(' ').every(isByHand));
  });
}

type Values = ReadonlyMap<string, unknown>;

function differences(one: Values = new Map(), other: Values): string[] {
  const paths = new Set([...one.keys(), ...other.keys()]);
  return [...paths].flatMap((path) => {
    const [a, b] = [one.get(path), other.get(path)];
    return a === b ? [] : [`${path}: ${a} or ${b}`];
  });
}

/** What people do most while they collect ideas together. */
const WRITING = [
  'createTopic',
  'createTopic',
  'createTopic',
  'text',
  'text',
  'fold',
  'fontSize',
  'delete',
  'move',
];

/** Commands that move branches in every way. */
const MOVING = [
  'createTopic',
  'createTopic',
  'text',
  'cutPaste',
  'cutPaste',
  'move',
  'delete',
  'reparent',
  'detach',
];

const isUndoOrRedo = ({ name }: Turn) => name === 'undo' || name === 'redo';

test.each(seeds)(
  'people who edit together end with the same map, whatever happens to their connections: seed %i',
  { timeout: 120_000 },
  (seed) =>
    playRandomly({
      seed,
      turns: 60,
      ...[{}, { names: WRITING }, { names: MOVING }][seed % 3],
      async play(turns) {
        const stored = seed % 7 ? styledMap(seed % 28) : storedFullMap();
        const author = openWithHistory(asStored(stored));
        /** Pairs that may stay on each other: one person has put them there, or two people have, both by hand. */
        const put = new Set(coveringOn(author.map));
        // Much may have happened to a map before it is stored for the first time.
        const alone = seed % 3 === 0 ? turns.length / 4 : 0;
        for (const turn of turns.slice(0, alone)) {
          takeTurn(author, turn, new SeededRandom(turn.seed));
          for (const pair of coveringOn(author.map)) put.add(pair);
        }
        let party = new Party(stored, alone > 0 ? author : undefined);
        for (let i = 0; i < 3; i++) party.join();
        for (const turn of turns.slice(alone)) {
          const draw = new SeededRandom(turn.seed);
          const guest = draw.oneOf(party.guests);
          if (!guest) continue;
          const before = coveringOn(guest.opened.map);
          takeTurn(guest.opened, turn, draw);
          if (draw.below(3) === 0) await letTimePass(guest.opened, draw.below(500));
          if (!isUndoOrRedo(turn)) {
            const covering = coveringOn(guest.opened.map);
            for (const pair of covering) if (!before.includes(pair)) put.add(pair);
          }
          for (const other of party.guests) party.handOn(other.deliver(draw), other);
          const happening = draw.below(30);
          if (happening === 0 && party.guests.length < 5) party.join();
          if (happening === 1) guest.breakLine();
          if (happening === 2) guest.isDragging = !guest.isDragging;
          if (happening === 3) guest.isUnheard = true;
          if (happening === 4) party.reload(guest);
          if (happening === 5 && draw.below(3) === 0) {
            // The next room does not know that these were placed by hand.
            for (const pair of putByTwo(party)) put.add(pair);
            party = party.reopen(guest);
          }
          if (happening === 6)
            guest.inHand = guest.inHand ? undefined : draw.oneOf(guest.opened.map.allMapItems);
          if (happening > 24 && !(guest.isOnline && !guest.isUnheard))
            party.handOn([guest.comeBack()], guest);
        }
        for (const guest of party.guests) {
          guest.inHand = undefined;
          guest.endDrag();
        }
        for (const { shared } of party.guests) shared.prepareToStore();
        party.settle();
        party.join();
        for (const { opened } of party.guests) await letTimePass(opened, 1000);
        const records = party.guests.map((guest) => guest.record());
        expect(records.slice(1).flatMap((record) => differences(records[0], record))).toEqual([]);
        const covering = party.guests.flatMap(({ opened }) => coveringOn(opened.map));
        for (const pair of putByTwo(party)) put.add(pair);
        expect(covering.filter((pair) => !put.has(pair))).toEqual([]);
      },
    }),
);
