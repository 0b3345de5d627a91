import { expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { createFloatingTopic } from '../model/live/commands/createTopics.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { edit } from '../model/live/edit.ts';
import type { MapObject } from '../model/live/item.ts';
import { partsOf } from '../model/live/propertyCells.ts';
import { selectOnly } from '../model/live/selection.ts';
import { mapRecord } from '../model/live/storage/saveMap.ts';
import { cellOf } from '../model/properties/cell.ts';
import { EditKind, PropertyId } from '../model/properties/edits.ts';
import { NO_PROPERTY_ID, ValueType } from '../model/properties/fieldKinds.ts';
import { pictureLibraries } from '../model/properties/library/libraries.ts';
import { iconSchema } from '../model/records/pictureRecords.ts';
import { toJsonText } from '../model/records/schema.ts';
import { EditCheck } from './testing/checkEdit.ts';
import { COMMANDS } from './testing/commands.ts';
import { SeededRandom } from './testing/draw.ts';
import { differences, stateOf } from './testing/mapState.ts';
import { storedFullMap, styledMap } from './testing/maps.ts';
import { openWithHistory } from './testing/openWithHistory.ts';

/** "other" in Base64, as the values of custom properties are. */
const OTHER_TEXT = 'b3RoZXI=';

const OTHER_VALUES: Partial<Record<ValueType, (value: unknown) => unknown>> = {
  [ValueType.string]: (value) => (String(value).startsWith('0x') ? '0x00ff00' : OTHER_TEXT),
  [ValueType.boolean]: (value) => !value,
  [ValueType.int32]: () => 42,
  [ValueType.enum]: () => 2,
};

/** Folding, layouts, images and control points: commands of their own change them. */
const SPECIAL = [1002, 1003, 1018, 3001, 3002];

test('every recorded value of every kind of item can be undone and redone, and reaches others', () => {
  const check = new EditCheck(storedFullMap());
  const { map } = check.mine;
  const [central, , topic] = map.topics;
  const items: (MapObject | undefined)[] = [map, central, topic, map.relationships[1], map.boundaries[0]];
  for (const item of [...items, [...map.customPropertiesById.values()][0]]) {
    for (const [part, fields] of item ? partsOf(item) : []) {
      for (const [name, { id, code }] of Object.entries(fields)) {
        const cell = cellOf(part, name);
        if (!cell || id === NO_PROPERTY_ID || SPECIAL.includes(id)) continue;
        const change = () => cell.editValue(OTHER_VALUES[code]?.(cell.getValue()));
        const changes = check.run(`${item?.constructor.name} ${name}`, () => edit(map, id, change));
        expect(changes, name).not.toEqual([]);
        check.run(`automatic ${name}`, () => edit(map, id, () => cell.editToAutomatic()));
      }
    }
  }
});

test.each([
  ['with everything on it', storedFullMap()],
  ['in a built-in style', styledMap(27)],
])('every command can be undone and redone, and reaches others: on a map %s', (_, stored) => {
  const check = new EditCheck(stored);
  for (const [name, command] of Object.entries(COMMANDS)) {
    for (let seed = 0; seed < 3; seed++) {
      const changes = check.run(`${name} ${seed}`, (opened) => command(opened, new SeededRandom(seed)));
      // Restores the map for the next command.
      if (changes.length > 0) check.mine.stack.undo();
    }
  }
});

test('an icon can be exchanged for another in an edit of its own', () => {
  const check = new EditCheck(storedFullMap());
  const { map } = check.mine;
  const topic = map.topics.find(({ icons }) => icons.length > 1);
  // This icon belongs to no marker.
  const icon = map.ports.library.icon(
    Guid.from(pictureLibraries().ovglobal_IconsLibrary.icons.at(-1)?.guid ?? ''),
    map,
  );
  if (!topic || !icon) throw new Error('No icons');
  const changes = check.run('exchange', () =>
    edit(map, EditKind.method_Switch_Topic_Icon, (step) => {
      const [old] = topic.icons.splice(-1, 1, map.mapIcons.addIcon(icon).clone());
      const values = [old, topic.icons.at(-1)].map((each) => each && toJsonText(iconSchema, each.toRecord()));
      step.addMethod(topic, values.map(String));
    }),
  );
  expect(changes).toHaveLength(1);
});

test('a topic that was made or deleted comes back exactly where it stood', () => {
  const { map, stack } = openWithHistory(styledMap(0));
  const topic = createFloatingTopic(map, new Point(300.4, -200.7));
  const place = topic.box.position;
  const placeNow = () => map.getTopic(topic.id)?.box.position;
  stack.undo();
  stack.redo();
  expect(placeNow()).toEqual(place);
  selectOnly(map, map.getTopic(topic.id));
  deleteSelected(map);
  stack.undo();
  expect(placeNow()).toEqual(place);
});

test('a map that is saved in the midst of an undo is stored as it will be', () => {
  const opened = openWithHistory(storedFullMap());
  for (const [name, command] of Object.entries(COMMANDS)) {
    command(opened, new SeededRandom(1));
    opened.comeToRest();
    opened.stack.undo();
    opened.frames.run(100);
    const saved = mapRecord(opened.map);
    opened.comeToRest();
    expect({ name, saved: mapRecord(opened.map) }).toEqual({ name, saved });
  }
});

test('after an error in the middle of a change the map can be changed, and what was done can be undone', () => {
  const { map, stack } = openWithHistory(styledMap(2));
  const before = stateOf(map);
  const write = (text: string, andThen = () => {}) =>
    edit(map, PropertyId.property_Change_Topic_Text, () => {
      map.topics[1]?.text.editValue(text);
      andThen();
    });
  const fail = () => {
    throw new Error('Failed');
  };
  expect(() => write('Half', fail)).toThrow('Failed');
  write('Whole');
  stack.undo();
  expect(map.topics[1]?.text.getValue()).toBe('Half');
  stack.undo();
  expect(differences(before, stateOf(map))).toEqual([]);
});
