import { expect, test } from 'vitest';
import { RelationshipShape } from '../../properties/enums.ts';
import { changeMapStyle } from '../formats/mapStyle.ts';
import { Relationship } from '../items/relationship.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { NextRelationshipStyle } from './nextRelationshipStyle.ts';

test('a new relationship takes the remembered look, and the look travels as texts', () => {
  const { map, topic } = openTestMap('A\nB');
  const relate = () => new Relationship(map, topic('A'), topic('B'));
  const { nextRelationshipStyle: look } = map;
  expect([look.guid.getValue(), look.toRecord()]).toEqual([look.id, {}]);
  const plain = relate();
  look.applyTo(plain);
  expect(plain.lineColor.isAutomatic() && plain.textNode.isAutomatic()).toBe(true);

  look.lineColor.setValue('0x123456');
  look.relationshipShape.setValue(RelationshipShape.angledLineShape);
  look.size.setValue(20);
  look.bold.setValue(true);
  look.strikethrough.setValue(true);
  const first = relate();
  look.applyTo(first);
  expect([first.lineColor.getUserValue(), first.textNode.font.size.getUserValue()]).toEqual(['0x123456', 20]);

  const values = NextRelationshipStyle.toTexts(first);
  // Hosts keep such lists, which are read by these places: new values go last.
  expect([values[22], values[24], values[30]]).toEqual(['20', 'true', 'true']);
  expect(values.slice(0, 8)).toEqual([
    topic('A').id,
    topic('B').id,
    '700,20',
    '2441,20',
    '0x000000',
    'true',
    '0x123456',
    'false',
  ]);
  const replayed = relate();
  NextRelationshipStyle.fromTexts(map, values).applyTo(replayed);
  expect(NextRelationshipStyle.toTexts(replayed)).toEqual(values);

  const damaged = NextRelationshipStyle.fromTexts(map, [...values.slice(0, 8), 'wide', 'false']);
  expect([damaged.lineWidth.isAutomatic(), damaged.size.isAutomatic()]).toEqual([true, true]);
});

test('the label of a new relationship is readable on the background that the map has by then', () => {
  const { map, topic } = openTestMap('A\nB');
  const colorOnNewLine = () => {
    const line = new Relationship(map, topic('A'), topic('B'));
    map.nextRelationshipStyle.applyTo(line);
    return line.textNode.fontColor.getValue();
  };
  map.bgColor.setValue('0xffffff');
  const dark = colorOnNewLine();
  map.bgColor.setValue('0x000040');
  expect(colorOnNewLine()).not.toBe(dark);
});

test('a relationship that is made again follows the style that the map has by then', () => {
  const { map, topic } = openTestMap('A\nB');
  const relate = () => new Relationship(map, topic('A'), topic('B'));
  changeMapStyle(map, 3);
  const values = NextRelationshipStyle.toTexts(relate());
  changeMapStyle(map, 8);
  const again = relate();
  NextRelationshipStyle.fromTexts(map, values).applyTo(again);
  expect(again.relationshipShape.getValue()).toBe(RelationshipShape.normalAngledLineShape);
  expect(NextRelationshipStyle.toTexts(again)).toEqual(NextRelationshipStyle.toTexts(relate()));
});
