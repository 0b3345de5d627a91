import { expect, test } from 'vitest';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import type { MapObject } from '../../model/live/item.ts';
import { selectionAdd, selectOnly } from '../../model/live/selection.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { byFontFormat } from '../../model/properties/fontFormats.ts';
import { menuBG_States, menuFont_States, menuLine_States, menuShapes_States } from './menuStates.ts';
import { selectionStates } from './selectionState.ts';

function openMap() {
  const { map, topic, settings } = openTestMap('C\n  A\n    AA\n  B\nF');
  const items: Record<string, MapObject | null> = {
    ...Object.fromEntries(['C', 'A', 'AA', 'B', 'F'].map((name) => [name, topic(name)])),
    relationship: createRelationship(map, topic('A'), topic('F')),
    boundary: createBoundary(map, [topic('B')]),
  };
  const select = (...names: string[]) => {
    selectOnly(map, null);
    for (const name of names) if (items[name]) selectionAdd(map, items[name]);
  };
  return { map, topic, settings, select };
}

test.each([
  [[], { onlyMap: true, a: false, count: 0, canCreateRelationship: false, fill: 'FFFFFF', text: '' }],
  [
    ['F'],
    { onlyOneWithoutTie: true, onlyOneWithTie: false, allHaveTies: false, canAddBoundary: true, text: 'F' },
  ],
  [['A', 'B'], { allHaveTies: true, canAddBoundary: true, canCreateRelationship: true, canHasText: true }],
  [['A', 'AA'], { onlyTopics: true, onlyOneTopic: false, canAddBoundary: false }],
  [
    ['A', 'relationship'],
    { canCreateRelationship: false, canHasText: false, lastIsRelationship: true, text: 'A' },
  ],
  [['A', 'boundary'], { onlyTopicsAndBoundaries: true, hasDiverseItemSelection: true, lastIsBoundary: true }],
  [['boundary'], { onlyOneBoundary: true, canCreateRelationship: true, canHasText: false, text: '' }],
])('with %j selected the toolbars learn %o', (names, states) => {
  const { map, select } = openMap();
  select(...names);
  expect(selectionStates(map)).toMatchObject(states);
});

test('the order of members is part of the record; the colour of the map stands in it while nothing is selected', () => {
  const { map, select } = openMap();
  select();
  const members = Object.keys(selectionStates(map));
  expect(members.slice(-4)).toEqual(['fill', 'color', 'text', 'canHasText']);
  select('A');
  expect(Object.keys(selectionStates(map)).slice(-3)).toEqual(['fill', 'text', 'canHasText']);
});

test('relationships may start anywhere when the settings say so, and have a text once they have a label', () => {
  const { map, select, settings } = openMap();
  settings.advancedRelationships = true;
  map.relationships[0]?.textNode.text.setValue('why');
  select('A', 'relationship');
  expect(selectionStates(map)).toMatchObject({ canCreateRelationship: true, canHasText: true });
});

test('panels show the last item of each kind, lines the last item of all', () => {
  const { map, topic, select } = openMap();
  topic('A').fillColor.setValue('0x112233ff');
  map.boundaries[0]?.lineColor.setValue('0x445566ff');
  select('A', 'boundary');
  expect(menuShapes_States(map)).toMatchObject({ t: true, b: true, r: false, fill: '112233ff', rs: '0' });
  expect(menuLine_States(map)).toMatchObject({ lineColor: '445566ff' });
  map.relationships[0]?.ref1PointShape.setValue(3);
  select('relationship');
  expect(menuShapes_States(map)).toMatchObject({ ts: '2', bs: '0', ref1s: '3', fill: 'FFFFFF' });
  select('boundary');
  expect(menuFont_States(map)).toEqual({
    ...byFontFormat(() => 'false'),
    name: 'Arial',
    size: '12',
    color: 'FFFFFF',
    clearTextFormatingEnabled: false,
  });
});

test('the text panel shows the colour in which a text is seen, so choosing that again changes nothing', () => {
  const { map, topic, select } = openMap();
  topic('A').fillColor.setValue('0x102040ff');
  select('A');
  expect(menuFont_States(map).color).toBe('ffffff');
});

test('the background tells of a picture only when there is one', () => {
  const { map, settings } = openMap();
  expect(menuBG_States(map, settings)).toMatchObject({ m: true, hasbg: false, hasfg: false, mapStyle: '0' });
  expect(menuBG_States(null, settings)).toEqual({
    ...{ m: false, bguid: null, fguid: null, bgurl: null, fgurl: null, hasbg: false, hasfg: false },
    ...{ isDemoUser: false, isAnonymousUser: false },
  });
});
