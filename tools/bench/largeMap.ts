/*
 * Builds the record of an artificial map with a wanted number of topics, for measurements to open
 * or store. Topics are appended parent first to one list, whose length serves as the number of the
 * next topic, picks its words and ends the loops. Positions follow from a grid of equal cells, one
 * for each main topic and what hangs below it. Texts, places and links therefore depend on the
 * count alone, while the guids are created anew each time.
 */
import { Guid } from '../../src/foundation/guid.ts';
import { LayoutType, TopicType } from '../../src/model/properties/enums.ts';
import { relationshipSchema } from '../../src/model/records/lineRecords.ts';
import { type MapRecord, mapSchema } from '../../src/model/records/mapDocument.ts';
import { newRecord } from '../../src/model/records/schema.ts';
import type { MapStyleRecord } from '../../src/model/records/styleRecords.ts';
import { type TopicRecord, topicSchema } from '../../src/model/records/topicRecord.ts';

/** A main topic, its 7 subtopics, and 6 topics below each of these. */
const BRANCH = 1 + 7 * (1 + 6);
/** Room for a branch, in map units. */
const CELL = { width: 900, height: 1800 };

const WORDS =
  'plan idea team budget market launch review design people goal risk draft paper story event travel'.split(
    ' ',
  );
/**
 * The remainder by 3 decides how many words there are: 0 gives three, 1 gives two, 2 gives one.
 * Topic 4 keeps the steps 5 and 3, so it takes words 20 % 16 = 4 and 12: "market paper".
 */
const textOf = (number: number) =>
  [7, 5, 3]
    .slice(number % 3)
    .map((step) => WORDS[(number * step) % WORDS.length])
    .join(' ');

/** A map with that many topics, whose branches stand around its middle in a square; every 50th topic has a relationship. */
export function largeMap(count: number, style: MapStyleRecord): MapRecord {
  const topics: TopicRecord[] = [];
  const add = (topicType: TopicType, x: number, y: number, parent?: TopicRecord) => {
    const topic = newRecord(topicSchema, {
      guid: Guid.create(),
      topicType,
      text: textOf(topics.length),
      refId: parent?.guid,
      posReal: `${Math.round(x)},${Math.round(y)}`,
    });
    topics.push(topic);
    return topic;
  };
  const central = add(TopicType.centralElement, 0, 0);
  const branches = Math.ceil((count - 1) / BRANCH);
  // Cells are twice as high as wide, so a square needs about twice as many columns as rows. For
  // 1,000 topics there are 20 branches, and the root of 40 gives 6 columns and 4 rows. At least
  // one column is kept, since a map of one topic has no branches and the next line divides by
  // this.
  const columns = Math.max(1, Math.round(Math.sqrt((branches * CELL.height) / CELL.width)));
  const rows = Math.ceil(branches / columns);
  // Ends by the number of topics, not of branches, and the inner loops check it too, so the last
  // branch may be cut short: with 1,000 topics it has 49 instead of 50.
  for (let branch = 0; topics.length < count; branch++) {
    const left = ((branch % columns) - columns / 2) * CELL.width + 200;
    const top = (Math.floor(branch / columns) - rows / 2) * CELL.height;
    const main = add(TopicType.topicElement, left, top + CELL.height / 2, central);
    for (let i = 0; i < 7 && topics.length < count; i++) {
      const sub = add(TopicType.topicElement, left + 250, top + (i + 0.5) * 250, main);
      for (let j = 0; j < 6 && topics.length < count; j++) {
        add(TopicType.topicElement, left + 500, top + i * 250 + j * 40, sub);
      }
    }
  }
  const relationships = [];
  // Topic 50 is linked with topic 40, topic 100 with 90, and so on. A map of 50 topics or fewer
  // gets no relationship.
  for (let i = 50; i < topics.length; i += 50) {
    relationships.push(
      newRecord(relationshipSchema, {
        guid: Guid.create(),
        ref1Id: topics[i]?.guid,
        ref2Id: topics[i - 10]?.guid,
      }),
    );
  }
  return newRecord(mapSchema, {
    guid: Guid.create(),
    layout: LayoutType.freeLayoutType,
    mapStyles: style,
    topics,
    relationships,
  });
}
