import { expect, test } from 'vitest';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createTopicByUser } from '../../model/live/commands/createTopics.ts';
import { changeFontSize } from '../../model/live/commands/formats.ts';
import { select } from '../../model/live/testing/commands.ts';
import { PUserWantedTopicType } from '../../model/properties/viewEnums.ts';
import { shownOf } from '../testing/shownOf.ts';

test('topics glide aside for one that grows, and back with undo', () => {
  const { map, frames, stack, comeToRest } = openWithHistory('C');
  const topics = [1, 2, 3].map(() => {
    select(map, 'C');
    return createTopicByUser(map, PUserWantedTopicType.child);
  });
  comeToRest();
  const shown = shownOf(map);
  const places = () => topics.map((topic) => topic?.box.center.y ?? 0);
  const first = places();
  if (topics[1]) changeText(topics[1], 'a\nb\nc\nd\ne\nf\ng');
  const moved = topics.findIndex((_, i) => i !== 1 && places()[i] !== first[i]);
  const place = () => places()[moved] ?? Number.NaN;
  const [before, after] = [first[moved] ?? Number.NaN, place()];
  for (const change of [() => {}, () => stack.undo()]) {
    change();
    const end = place();
    frames.run(150);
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
    return createTopicByUser(map, PUserWantedTopicType.child) ?? [];
  });
  comeToRest();
  const shown = shownOf(map);
  const covered = () =>
    topics.flatMap(({ box }, i) =>
      topics.slice(i + 1).filter((other) => box.rect.isIntersecting(other.box.rect)),
    );
  select(map, ...topics.slice(1, 2));
  for (const change of [() => changeFontSize(map, 80), () => stack.undo(), () => stack.redo()]) {
    change();
    for (let t = 0; t < 320; t += 10) {
      expect(shown(covered)).toEqual([]);
      frames.run(10, 10);
    }
  }
});
