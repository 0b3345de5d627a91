/*
 * Checks the values that cells compute for themselves when nobody has set them, using the real
 * rule tables on small hand-made items instead of real topics and maps. The helpers build a map
 * with style entries, then topics linked to it and to their parents, and tests read cells so that
 * the rules run through `automaticValue`. Values are computed at the first read and then kept, so
 * user values and map settings must be in place before a cell is read, or the cell must be
 * recomputed. One counter, shared by every item, records how often a value is computed.
 */
import { expect, test } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { type CellOwner, type CellsOf, cellOf, cellsOf, defineCells, setUserValues } from './cell.ts';
import {
  automaticValue,
  BOUNDARY_DEFAULTS,
  BOUNDARY_STYLE_DEFAULTS,
  type Defaults,
  FONT_DEFAULTS,
  MAP_DEFAULTS,
  MAP_STYLE_DEFAULTS,
  RELATIONSHIP_STYLE_DEFAULTS,
  TOPIC_DEFAULTS,
  TOPIC_STYLE_DEFAULTS,
} from './defaults.ts';
import { ItemType } from './editEnums.ts';
import { PenWidth, TieShape, TopicType } from './enums.ts';
import type { Field, FieldTable, ValuesOf } from './fieldKinds.ts';
import * as tables from './fields.ts';
import type { StyledMap, StyledTopic, StyleEntries, TopicStyleEntry } from './styleRules.ts';

const {
  centralElement: CENTRAL,
  topicElement: TOPIC,
  calloutElement: CALLOUT,
  floatingElement: FLOATING,
} = TopicType;
/**
 * Counts computed automatic values across all items, so a test that uses it must reset it first.
 */
let answers = 0;

/** An item with the cells of its table, and whatever else the rules read of it. */
function item<F extends FieldTable, Own extends object>(
  fields: F,
  defaults: object,
  own: Own,
  values: ValuesOf<F> = {},
  itemType = ItemType.some,
): CellOwner & CellsOf<F> & Own {
  // `own` is spread last so that it can replace the empty `map` and `recordOwner`. Without a
  // recorder, writes leave no history.
  const made = {
    itemType,
    recordOwner: null,
    recorder: null,
    map: null,
    ...own,
    propertyChanged() {},
    automaticValue<T>(name: string, field: Field<T>): T {
      answers++;
      return automaticValue(defaults as Defaults<F, unknown>, made, name, field);
    },
  };
  // Must come before `setUserValues`, which finds cells by name and silently skips a name that has
  // none. The getters go on this one object, so the rules, which receive `made`, see its cells
  // too.
  defineCells(made, fields);
  const whole = made as typeof made & CellsOf<F>;
  setUserValues(whole, fields, values);
  return whole;
}

type Entry = ValuesOf<typeof tables.TOPIC_STYLE_FIELDS>;
const entry = (values: Entry, font = {}): TopicStyleEntry =>
  item(
    tables.TOPIC_STYLE_FIELDS,
    TOPIC_STYLE_DEFAULTS,
    { font: item(tables.FONT_FIELDS, FONT_DEFAULTS, {}, font) },
    values,
  );

function newMap(
  entries: Partial<Record<TopicType, TopicStyleEntry[]>>,
  rainbow = false,
  boundary = {},
): StyledMap {
  // List 0 holds entries found by their guid, the others those of a topic type. Empty lists stand
  // in for types that a test leaves out.
  const mapStyles: StyleEntries = item(
    tables.MAP_STYLE_FIELDS,
    MAP_STYLE_DEFAULTS,
    {
      relationshipStyle: item(tables.RELATIONSHIP_STYLE_FIELDS, RELATIONSHIP_STYLE_DEFAULTS, {}),
      boundaryStyle: item(tables.BOUNDARY_STYLE_FIELDS, BOUNDARY_STYLE_DEFAULTS, {}, boundary),
      topicStylesByType: { 0: [], 1: [], 2: [], 3: [], 4: [], ...entries },
    },
    { hasRainbowStyle: rainbow },
  );
  const surroundings = { clock: { now: () => 1234 }, iOS: false, enrichmentIsOn: () => false };
  const map = item(tables.MAP_FIELDS, MAP_DEFAULTS, { mapStyles, surroundings });
  // Map rules read `map` from their item, so the map has to point to itself. Setting this
  // afterwards works because nothing has been computed yet.
  return Object.assign(map, { map });
}

function newTopic(
  map: StyledMap,
  type: TopicType,
  parentTopic: StyledTopic | null = null,
  values: ValuesOf<typeof tables.TOPIC_FIELDS> = {},
) {
  // Any type but `TOPIC` starts a new branch at depth 0, even with a parent: a callout under the
  // central topic has depth 0, and a plain topic below it has depth 1.
  const startsBranch = type !== TOPIC;
  const place = {
    map,
    parentTopic,
    rootType: startsBranch ? type : (parentTopic?.rootType ?? CENTRAL),
    depth: startsBranch ? 0 : (parentTopic?.depth ?? 0) + 1,
  };
  // The item type matters to fonts, which look for a style entry only if their owner is a topic.
  return item(tables.TOPIC_FIELDS, TOPIC_DEFAULTS, place, { topicType: type, ...values }, ItemType.topic);
}

/** A topic at each level below a first one. */
function branch(first: StyledTopic, depth: number) {
  const topics = [];
  for (let parent = first; topics.length < depth; ) {
    const topic = newTopic(first.map, TOPIC, parent);
    topics.push(topic);
    parent = topic;
  }
  return topics;
}

/**
 * Tie widths fall with the level: three colours give entries with widths 5, 4 and 3.
 */
const levels = (...colors: string[]) =>
  colors.map((lineColor, level) => entry({ level, lineColor, tieWidth: 5 - level }));

test('line colours follow the style level by level, then the parent', () => {
  const map = newMap({ [CENTRAL]: levels('0x000000', '0x111111', '0x222222') });
  const central = newTopic(map, CENTRAL);
  const colors = (topics: StyledTopic[]) => topics.map((topic) => topic.lineColor.getValue());
  expect(colors(branch(central, 4))).toEqual(['0x111111', '0x222222', '0x222222', '0x222222']);

  const [main, sub, deep] = branch(central, 3);
  // Set before `sub` and `deep` are first read, so both compute from the user's colour, although
  // level 2 has an entry of its own.
  main?.lineColor.setValue('0xff0000');
  expect([sub?.lineColor.getValue(), deep?.lineColor.getValue()]).toEqual(['0xff0000', '0xff0000']);
  main?.lineColor.recompute(true);
  // `sub` has kept the red it computed earlier; making `main` automatic does not reach it, so it
  // needs its own call.
  sub?.lineColor.recompute();
  expect([main?.lineColor.getValue(), sub?.lineColor.getValue()]).toEqual(['0x111111', '0x222222']);

  const rainbow = newTopic(newMap({ [CENTRAL]: levels('0x000000', '0x111111') }, true), CENTRAL);
  expect(colors(branch(rainbow, 2))).toEqual(['0x000000', '0x000000']);
});

test('ties have the width of their level, then one step less than the parent', () => {
  const map = newMap({ [CENTRAL]: levels('', ''), [CALLOUT]: [entry({})], [FLOATING]: [entry({})] });
  const widths = (topics: StyledTopic[]) => topics.map((topic) => topic.tieWidth.getValue());
  const central = newTopic(map, CENTRAL);
  // The two entries give 5 and 4; deeper topics count down from the parent and stop at 0.
  expect(widths([central, ...branch(central, 6)])).toEqual([5, 4, 3, 2, 1, 0, 0]);
  expect(widths([newTopic(map, CALLOUT), newTopic(map, FLOATING)])).toEqual([2, 3]);
  const wide = newTopic(map, CENTRAL, null, { tieWidth: PenWidth.eightPenWidth });
  // A width set on the parent outranks the level's entry: the first child gets 6 here, not the 4
  // of level 1.
  expect(widths(branch(wide, 2))).toEqual([6, 5]);
});

test('a topic takes the entry it names, else that of its branch and depth', () => {
  const named = entry({ shape: 7, guid: Guid.create() });
  const map = newMap({
    0: [named],
    [CENTRAL]: [entry({ shape: 4 }), entry({ shape: 5 }), entry({ shape: 6 })],
    [CALLOUT]: [entry({ shape: 9 })],
  });
  const central = newTopic(map, CENTRAL);
  const shapes = branch(central, 6).map((topic) => topic.shape.getValue());
  // Depth 1 takes the second entry, 5; from depth 2 on, the last entry, 6, serves all deeper
  // levels.
  expect(shapes).toEqual([5, 6, 6, 6, 6, 6]);
  const callout = newTopic(map, CALLOUT, central);
  expect(branch(callout, 1)[0]?.shape.getValue()).toBe(9);
  const shapeOf = (styleId: Guid) => newTopic(map, CENTRAL, null, { styleId }).shape.getValue();
  // The second guid matches no entry, so the topic falls back to the one for depth 0, with shape
  // 4.
  expect([named.guid.getValue(), Guid.create()].map(shapeOf)).toEqual([7, 4]);
});

test('on a rainbow map floating topics take the tie shape of the central one', () => {
  const entries = {
    [CENTRAL]: [entry({ tieShape: TieShape.elbowTieShape })],
    [FLOATING]: [entry({ tieShape: TieShape.angleTieShape })],
  };
  expect(newTopic(newMap(entries, true), FLOATING).tieShape.getValue()).toBe(TieShape.elbowTieShape);
  expect(newTopic(newMap(entries), FLOATING).tieShape.getValue()).toBe(TieShape.angleTieShape);
});

test('a map without style entries still shows its topics', () => {
  const topic = newTopic(newMap({}), CENTRAL);
  expect(topic.visible.getValue()).toBe(true);
  expect(topic.fontColor.getValue()).toBe('0x2b3444');
  expect([topic.text.getValue(), topic.shape.getValue()]).toEqual(['', 0]);
});

test('a date that nobody has set is that of the first look', () => {
  const now = Date.now();
  expect(newTopic(newMap({}), CENTRAL).dateCreated.getValue()).toBeGreaterThanOrEqual(now);
});

test('texts name the place in the map where the style does not', () => {
  const map = newMap({ [CENTRAL]: [entry({ text: 'Start' }), entry({})], [CALLOUT]: [entry({})] });
  const central = newTopic(map, CENTRAL);
  const topics = [central, ...branch(central, 2), newTopic(map, CALLOUT, central)];
  expect(topics.map((topic) => topic.text.getValue())).toEqual(['Start', 'Main Topic', 'Topic', 'Callout']);
  map.surroundings.enrichmentIsOn = () => true;
  // Needs a new topic, since `central` keeps the text from its first read. The enrichment text
  // comes before the entry's 'Start'.
  expect(newTopic(map, CENTRAL).text.getValue()).toBe('Type Your Interest Here');
});

test('a font follows the entry of its topic, a label has the plain font', () => {
  const font = { name: 'Verdana', size: 18, bold: true };
  const topic = newTopic(newMap({ [CENTRAL]: [entry({}, font)] }), CENTRAL);
  const read = (recordOwner: CellOwner | null) => {
    const cells = item(tables.FONT_FIELDS, FONT_DEFAULTS, { recordOwner });
    return [cells.name, cells.size, cells.bold, cells.italic].map((cell) => cell.getValue());
  };
  // Italic is not set in the entry's font, which has no owner itself and so answers with the
  // field's initial value.
  expect(read(topic)).toEqual(['Verdana', 18, true, false]);
  expect(read(null)).toEqual(['Arial', 11, false, false]);
});

test('a boundary follows its first topic unless the style has colours', () => {
  const colors = (enclosed: StyledTopic[], style = {}) => {
    const map = newMap({}, false, style);
    const boundary = item(tables.BOUNDARY_FIELDS, BOUNDARY_DEFAULTS, { map, enclosed });
    return [boundary.lineColor.getValue(), boundary.fillColor.getValue()];
  };
  const topic = newTopic(newMap({}), CENTRAL, null, { lineColor: '0x123456', fillColor: '0xabcdef' });
  // The style's own default colours do not count as set, so the topic's win; its fill gets the
  // suffix `4c`.
  expect(colors([topic])).toEqual(['0x123456', '0xabcdef4c']);
  expect(colors([])).toEqual(['0x000000', '0xffffff00']);
  expect(colors([topic], { lineColor: '0x111111', fillColor: '0x222222' })).toEqual(['0x111111', '0x222222']);
});

test('a big map asks once for each value', () => {
  const map = newMap({ [CENTRAL]: levels('0x000000', '0x111111', '0x222222') });
  const topics = [newTopic(map, CENTRAL)];
  // Builds a tree with up to four children per topic: topics 4 to 7 hang below topic 1. The
  // parent's index is smaller than the new one, so it exists already.
  while (topics.length < 5000) topics.push(newTopic(map, TOPIC, topics[topics.length >> 2]));
  const names = Object.keys(TOPIC_DEFAULTS);
  const readAll = () => {
    answers = 0;
    for (const topic of topics) {
      for (const name of names) cellOf(topic, name)?.getValue();
    }
    return answers;
  };
  // Each topic also asks for its `styleId`, and all together for a few values of the style.
  expect(readAll()).toBeLessThan(topics.length * (names.length + 1) + 200);
  // Every value was kept by the first pass, so a second one computes nothing.
  expect(readAll()).toBe(0);
  // The two extra cells are `styleId`, read by the rules, and `topicType`, set by `newTopic`;
  // fields that nobody touched have no cell.
  expect(topics[1] && cellsOf(topics[1]).length).toBe(names.length + 2);
});
