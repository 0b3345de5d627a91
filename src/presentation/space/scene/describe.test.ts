/*
 * Checks the scene that comes out of describing a map, as plain numbers, without drawing anything.
 * A case opens a small map of its own from indented text, changes its live items, and then reads
 * the solids, strands, letters and labels that describeTestMap returns. Changes have to come
 * before that call, and a case that changes the map again has to describe it again. Several
 * expectations rest on the order in which the parts of a scene are added, not just on their
 * number.
 */
import { describe, expect, it } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { Boundary } from '../../../model/live/items/boundary.ts';
import { Relationship } from '../../../model/live/items/relationship.ts';
import { openTestMap } from '../../../model/live/testing/openTestMap.ts';
import { RelationshipShape, TieShape, TopicShape } from '../../../model/properties/enums.ts';
import { describeTestMap } from '../testing/describeTestMap.ts';
import type { Corner, SceneDescription } from './description.ts';

/**
 * Without corners, left is Infinity and right is -Infinity, so a missing solid fails the
 * comparisons instead of passing as a span of 0.
 */
const spanOf = (corners: readonly Corner[]) => {
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  return { left: Math.min(...xs), right: Math.max(...xs), bottom: Math.min(...ys), top: Math.max(...ys) };
};

/**
 * A topic's letters are added once for each side, so counts and distances need one side alone. The
 * order of the letters is kept.
 */
const seenFrom = (side: 'front' | 'behind', { letters }: SceneDescription) =>
  letters.filter((letter) => letter.seenFrom === side);

describe('topics', () => {
  it('stand where they are on the map, with y upwards', async () => {
    const { map, topic } = openTestMap('C');
    const { box, fillColor, lineColor } = topic('C');
    // The last two digits are the alpha: 0x80 is 128 / 255, about 0.502, which is within the 0.005
    // that two decimals allow.
    fillColor.setValue('0x11223380');
    lineColor.setValue('0x445566ff');
    const { solids } = await describeTestMap(map);
    expect(solids).toHaveLength(1);
    expect(solids[0]).toMatchObject({
      front: { color: '#112233', alpha: expect.closeTo(0.5, 2) },
      side: { color: '#445566', alpha: 1 },
    });
    const { left, top } = spanOf(solids[0]?.corners ?? []);
    // The corners are those without the bevel, and lie one line width inside the box.
    expect(left).toBeCloseTo(box.rect.left + box.outline.lineThick);
    expect(top).toBeCloseTo(-box.rect.top - box.outline.lineThick);
  });

  it('lie before those that they cover', async () => {
    const { map, topic } = openTestMap('C\n  A\n  B');
    topic('B').box.setCenter(topic('A').box.center);
    const { solids } = await describeTestMap(map);
    // B covers A and so gets level 1, which lifts its back from z 0 to 14; the other two stay at
    // 0.
    expect(solids.map(({ z }) => z > 0)).toEqual([false, false, true]);
  });

  it('without outline and fill leave only their text and their own line', async () => {
    const { map, topic } = openTestMap('C\n  A');
    topic('A').fillColor.setValue('0xffffff00');
    topic('A').shape.setValue(TopicShape.underlineShape);
    const scene = await describeTestMap(map);
    expect(scene.solids).toHaveLength(1);
    // One strand is the tie and one the topic's own line. Each needs two corners or more, as a
    // single corner spans no length of tube or band.
    expect(scene.strands.map(({ corners }) => corners.length > 1)).toEqual([true, true]);
    expect(seenFrom('front', scene)).toHaveLength(2);
  });
});

describe('texts', () => {
  it('are as wide as on the map, and stand on its lines', async () => {
    const { map, topic } = openTestMap('C');
    topic('C').text.setValue('Wide line\nii');
    const letters = seenFrom('front', await describeTestMap(map));
    const { lineStep } = topic('C').box.measures;
    const [first, last] = [letters[0], letters.at(-1)];
    expect((first?.y ?? 0) - (last?.y ?? 0)).toBeCloseTo(lineStep);
    const firstLine = letters.filter(({ y }) => y === first?.y);
    // "Wide line" has nine characters, so it is 72 wide on the map, and the letters are scaled to
    // fit that.
    const width = (firstLine.at(-1)?.x ?? 0) - (first?.x ?? 0);
    // The test's letters are all 8 wide; the last one of the line begins a little before its end.
    expect(width).toBeGreaterThan(60);
    expect(width).toBeLessThan(72);
  });

  it('can be read from behind, in the same place', async () => {
    const { map, topic } = openTestMap('C');
    topic('C').text.setValue('Wide line\nii');
    const scene = await describeTestMap(map);
    const [front, behind] = [seenFrom('front', scene), seenFrom('behind', scene)];
    // Both sides are filled by the same loops, so letters with the same index belong together.
    // This has to hold for the sums below to mean anything.
    expect(behind.map(({ glyph, y }) => [glyph.id, y])).toEqual(front.map(({ glyph, y }) => [glyph.id, y]));
    const { rect } = topic('C').box;
    // Mirroring about the middle of the text turns x into left + right - x, so each pair has the
    // same sum.
    const sums = front.map(({ x }, i) => x + (behind[i]?.x ?? 0));
    for (const sum of sums) expect(sum).toBeCloseTo(rect.left + rect.right, 0);
  });

  it('become labels where the letters are missing, line by line', async () => {
    const { map, topic } = openTestMap('C');
    topic('C').text.setValue('Ünïcode Привет\n花園\nok 🙂');
    const scene = await describeTestMap(map);
    // Seven letters and six, as the space between them yields none. The "ok" of the last line is
    // not among them: one lacking character turns its whole line into a label.
    expect(seenFrom('front', scene)).toHaveLength(13);
    const labels = scene.labels.filter((label) => label.seenFrom === 'front');
    expect(labels.map(({ text }) => text)).toEqual(['花園', 'ok 🙂']);
  });
});

it('gives every tie and relationship a body, except ties that are none', async () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  topic('A').box.setCenter(topic('A').box.center.plus(new Point(0, 70)));
  const relationship = new Relationship(map, topic('A'), topic('B'));
  const count = async () => {
    const { solids, strands } = await describeTestMap(map);
    return solids.length + strands.length;
  };
  for (const shape of [0, 1, 2, 3, 4, 5] as TieShape[]) {
    topic('C').tieShape.setValue(shape);
    // Three topics and one relationship make 4, and the ties of A and B make it 6.
    expect(await count(), TieShape[shape]).toBe(shape === TieShape.noTieShape ? 4 : 6);
  }
  // The last tie shape set above is still in force here. A count of 4 leaves no room for ties, so
  // the loop above has to end with the shape that has none.
  for (const shape of [0, 1, 2, 3, 4] as RelationshipShape[]) {
    relationship.relationshipShape.setValue(shape);
    expect(await count(), RelationshipShape[shape]).toBe(4);
  }
});

it('puts boundaries behind those inside them, and lets them grow about their own middle', async () => {
  const { map, topic } = openTestMap('C\n  A\n    A1');
  const outer = new Boundary(map, [topic('A')]);
  new Boundary(map, [topic('A1')]);
  const { solids } = await describeTestMap(map);
  // Boundaries are the last solids to be added, the inner ones first.
  const [inner, around] = solids.slice(-2);
  expect(around?.z).toBeLessThan(inner?.z ?? 0);
  const { left, right } = spanOf(around?.corners ?? []);
  const xs = outer.outline.polygon.map(({ x }) => x);
  expect((left + right) / 2).toBeCloseTo((Math.min(...xs) + Math.max(...xs)) / 2, 0);
});
