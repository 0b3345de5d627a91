import { expect, test } from 'vitest';
import { EndpointShape, TopicType } from '../../properties/enums.ts';
import { toJsonText } from '../../records/schema.ts';
import { mapStyleSchema } from '../../records/styleRecords.ts';
import { Relationship } from '../items/relationship.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { exportMapStyle } from './styleExport.ts';
import { MapStyle } from './styles.ts';

test('the look of a map becomes a style that gives another map this look', () => {
  const { map, topic } = openTestMap('C\n 1\n  2\n   3\n    4\n     5\n 1b\n  (K)\n   K1\nF\nG\n G1');
  map.mapStyles = new MapStyle(map, map.ports.styles.startStyle());
  map.name.setValue('sunSET');
  topic('2').fillColor.setValue('0x112233ff');
  topic('K1').font.size.setValue(33);

  const style = exportMapStyle(map);
  expect([style.name, style.guid]).toEqual(['sunSET', 'bba605e9-d92e-476e-9761-8eba174ce749']);
  expect(style.relationshipStyle).toEqual(map.mapStyles.relationshipStyle.toRecord());
  const { centralElement, floatingElement, calloutElement } = TopicType;
  expect(style.topicStyles.map(({ topicType, level }) => [topicType, level])).toEqual([
    ...[0, 1, 2, 3, 4].map((level) => [centralElement, level]),
    [floatingElement, 0],
    [calloutElement, 0],
    [calloutElement, 1],
  ]);
  expect(style.topicStyles[2]?.fillColor).toBe('0x112233ff');
  expect(style.topicStyles.at(-1)?.font?.size).toBe(33);

  const line = new Relationship(map, topic('1'), topic('F'));
  line.ref1PointShape.setValue(EndpointShape.dotRelationshipEndpoint);
  const again = exportMapStyle(map);
  expect(again.relationshipStyle).toMatchObject({
    name: 'RelationshipStyle',
    elementType: 3,
    ref1PointShape: 1,
    ref2PointShape: line.ref2PointShape.getValue(),
  });
  expect(toJsonText(mapStyleSchema, again)).toContain('"bgColor"');
});
