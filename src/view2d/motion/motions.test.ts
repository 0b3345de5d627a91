/*
 * Makes edits on small maps, runs the animation frames by hand and compares what is seen on the
 * way with the map's real state. Reading a value directly gives the real one, which has its new
 * value as soon as an edit is made; reading it through `shown` gives what the animation shows at
 * that moment. The tests let the map come to rest after the setup, so that its own animations
 * don't mix with the one being watched. Then a loop makes the change and takes it back, with the
 * same checks for both directions.
 */
import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { fontCommands } from '../../model/live/formats/formats.ts';
import { updateRelationships } from '../../model/live/relationships/relationshipGeometry.ts';
import { select } from '../../model/live/testing/commands.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { shownOf } from '../testing/shownOf.ts';

test('topics glide aside for one that grows, and back with undo', () => {
  const { map, frames, stack, comeToRest } = openWithHistory('C');
  const topics = [1, 2, 3].map(() => {
    select(map, 'C');
    return createTopicForUser(map, NewTopicKind.child);
  });
  comeToRest();
  const shown = shownOf(map);
  const places = () => topics.map((topic) => topic?.box.center.y ?? 0);
  const first = places();
  if (topics[1]) changeText(topics[1], 'a\nb\nc\nd\ne\nf\ng');
  // Takes whichever neighbour the layout has moved. If none has, the index is -1, `place` gives
  // NaN, and the comparisons below fail.
  const moved = topics.findIndex((_, i) => i !== 1 && places()[i] !== first[i]);
  const place = () => places()[moved] ?? Number.NaN;
  const [before, after] = [first[moved] ?? Number.NaN, place()];
  // The first round changes nothing, because the text was changed above to learn `after`.
  for (const change of [() => {}, () => stack.undo()]) {
    change();
    const end = place();
    frames.run(150);
    // Strictly between both places: a topic that jumps, or hasn't set off yet, fails. Undo swaps
    // start and end, hence `min` and `max`.
    expect([Math.min(before, after) < shown(place), shown(place) < Math.max(before, after)]).toEqual([
      true,
      true,
    ]);
    comeToRest();
    expect(shown(place)).toBe(end);
  }
});

test('no topic is seen to cover another while one grows and shrinks', () => {
  const { map, frames, stack, comeToRest } = openWithHistory('C');
  const topics = [1, 2, 3, 4, 5, 6, 7].flatMap(() => {
    select(map, 'C');
    return createTopicForUser(map, NewTopicKind.child) ?? [];
  });
  comeToRest();
  const shown = shownOf(map);
  // Compares each pair once, since `slice` leaves only the topics after the current one.
  const covered = () =>
    topics.flatMap(({ box }, i) =>
      topics.slice(i + 1).filter((other) => box.rect.isIntersecting(other.box.rect)),
    );
  select(map, ...topics.slice(1, 2));
  for (const change of [() => fontCommands.changeFontSize(map, 80), () => stack.undo(), () => stack.redo()]) {
    change();
    // Looks before it runs a frame, so the first picture after a change counts too.
    for (let t = 0; t < 320; t += 10) {
      expect(shown(covered)).toEqual([]);
      frames.run(10, 10);
    }
  }
});

test('a line that is led another way swings over to it, and back with undo', () => {
  const { map, topic, frames, stack, comeToRest } = openWithHistory('C\nA\nB\nD');
  // In a row at x = 0, 300 and 600, with B between the ends of the line, so that B gets in its way
  // when it grows taller.
  for (const [i, name] of ['A', 'B', 'D'].entries()) topic(name).box.setCenter(new Point(300 * i, 1000));
  const line = createRelationship(map, topic('D'), topic('A'));
  comeToRest();
  const shown = shownOf(map);
  const height = () => {
    updateRelationships(map);
    return line?.getPoint50().y ?? Number.NaN;
  };
  for (const change of [() => changeText(topic('B'), 'line\n'.repeat(12)), () => stack.undo()]) {
    // Starts with the height before the change: a jump in the very first picture is then a step as
    // well.
    const heights = [shown(height)];
    change();
    for (let t = 0; t < 2000; t += 10) {
      heights.push(shown(height));
      frames.run(10, 10);
    }
    const steps = heights.map((y, i) => Math.abs(y - (heights[i - 1] ?? y)));
    // No step may reach 25, yet start and end must differ by more than 50. A line that jumps by 60
    // at once fails here, and one that stays where it is fails below.
    expect(Math.max(...steps)).toBeLessThan(25);
    expect(Math.abs((heights.at(-1) ?? 0) - (heights[0] ?? 0))).toBeGreaterThan(50);
  }
});
