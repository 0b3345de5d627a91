import { expect, test } from 'vitest';
import { isPointInPolygon } from '../../../foundation/hull.ts';
import { Point } from '../../../foundation/point.ts';
import { isThrough } from '../../../foundation/polyline.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import { ERelationshipShape } from '../../properties/enums.ts';
import { changeText } from '../commands/changeText.ts';
import { createRelation } from '../commands/createLines.ts';
import { edit } from '../edit.ts';
import type { PRelationship } from '../items/relationship.ts';
import { openTestMap } from '../testing/openTestMap.ts';

const write = (line: PRelationship, text: string) =>
  edit(line.map, TRMainNameEnum.property_Change_Relation_Text, () => line.textNode.text.changeValue(text));

/** The texts that the label lies on. */
function covered({ map, label }: PRelationship): string[] {
  const ring = label.area();
  return map.topics
    .filter(({ box }) => isThrough(ring, box.rect.shrunkBy(1)) || isPointInPolygon(ring, box.center))
    .map(({ text }) => text.getValue());
}

test('a label without room on its line stands straight beside it', () => {
  const { map, topic } = openTestMap('M\n  A\n    a\n    b\n    c\n  B');
  const line = createRelation(map, topic('a'), topic('b'));
  if (!line) throw new Error('No relationship');
  write(line, 'has to be done before');
  expect(line.labelSpot?.beside).toBeDefined();
  expect(line.label.line().angle).toBe(0);
  expect(covered(line)).toEqual([]);
});

test('a label gives way to a text that comes where it was, and goes back', () => {
  const { map, topic } = openTestMap('C\nA\nB\nD');
  for (const [i, name] of ['A', 'B'].entries()) topic(name).box.setCenter(new Point(900 * i, 1000));
  topic('D').box.setCenter(new Point(450, 2000));
  const line = createRelation(map, topic('A'), topic('B'));
  if (!line) throw new Error('No relationship');
  // One of another shape would give way itself.
  line.relationshipShape.setValue(ERelationshipShape.straightLineShape);
  write(line, 'then');
  expect(line.labelSpot).toBeNull();
  const [first = new Point()] = line.label.area();
  topic('D').box.setCenter(first);
  changeText(topic('C'), 'any other edit');
  expect(line.labelSpot).not.toBeNull();
  expect(covered(line)).toEqual([]);
  topic('D').box.setCenter(new Point(450, 2000));
  changeText(topic('C'), 'one more');
  expect(line.labelSpot).toBeNull();
});
