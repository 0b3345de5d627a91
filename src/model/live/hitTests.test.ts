import { expect, test, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { TopicType } from '../properties/enums.ts';
import * as hits from './hitTests.ts';
import { Boundary } from './items/boundary.ts';
import { Relationship } from './items/relationship.ts';
import { Topic } from './items/topic.ts';
import { openTestMap } from './testing/openTestMap.ts';

test('the topic on top is hit, but not what is hidden', () => {
  const { map, topic } = openTestMap(`
    C
      A
        A1
      B
    F
    G`);
  for (const { box } of map.topics) box.setPosition(new Point(0, 0));
  const corner = new Point(5, 5);
  const hitsFromTop: (string | undefined)[] = [];
  for (let hit = hits.topicAt(map, corner); hit; hit = hits.topicAt(map, corner)) {
    hitsFromTop.push(hit.text.getValue());
    hit.box.setPosition(new Point(1000, 0));
  }
  expect(hitsFromTop).toEqual(['G', 'F', 'B', 'A1', 'A', 'C']);
  for (const name of ['C', 'A', 'A1']) topic(name).box.setPosition(new Point(0, 0));
  topic('A').visible.setValue(false);
  expect(hits.topicAt(map, corner)).toBe(topic('C'));
  topic('A').visible.setValue(true);
  expect(hits.topicBeneath(topic('A1'), corner)).toBe(topic('A'));
});

test('a topic on a line is found without a look at those far away', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1');
  const line = new Relationship(map, topic('C'), topic('A'));
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, line);
  callout.box.setPosition(new Point(5000, 0));
  const asked = vi.spyOn(topic('A1').box, 'contains');
  expect(hits.topicAt(map, callout.box.center)).toBe(callout);
  expect(asked).not.toHaveBeenCalled();
});

test('the area of a map holds all that is seen of it', () => {
  const { map, topic } = openTestMap('C\n  A');
  expect(hits.mapExtent(map).count).toBe(2);
  const boundary = new Boundary(map, [topic('C')]);
  const line = new Relationship(map, topic('C'), topic('A'), {
    control1polar: '1570,900',
    textNode: { text: 'a label' },
  });
  const { left, top } = hits.mapExtent(map).rect;
  expect(left).toBeLessThan(topic('C').box.rect.left);
  expect(top).toBeLessThanOrEqual(Math.min(...line.getPolyLine().map(({ y }) => y)));
  for (const item of [boundary, line]) item.visible.setValue(false);
  topic('A').visible.setValue(false);
  expect(hits.mapExtent(map)).toEqual({ rect: topic('C').box.rect, count: 1 });
  topic('C').visible.setValue(false);
  expect(hits.mapExtent(map)).toMatchObject({ rect: { left: -500, top: -400 }, count: 0 });
});
