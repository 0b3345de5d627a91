/*
 * Plays 200 random changes of a drawing order on a `DrawableLayer`, which rebuilds only the groups
 * concerned, and checks each result against one worked out from plain lists. Order, reported
 * changes and hits in an area are compared by topic names, which `kind.known` leads back to.
 */
import { expect, test } from 'vitest';
import { Rect } from '../../foundation/geometry/rect.ts';
import { SeededRandom } from '../../history/testing/draw.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { DrawableLayer } from './drawableLayer.ts';
import { type Drawable, Drawables } from './drawables.ts';

test('items that come, go and change places leave the others in order, and all are found where they are', () => {
  const outline = Array.from({ length: 150 }, (_, i) => `T${i}`).join('\n');
  const { topics } = openTestMap(outline).map;
  const places = new Map(topics.map((topic, i) => [topic, new Rect(10 * i, 0, 8, 8)]));
  const kind = new Drawables<Topic>({
    area: (topic) => places.get(topic)?.getCopy() ?? new Rect(),
    draw: () => {},
  });
  const layer = new DrawableLayer(kind);
  const draw = new SeededRandom(1);
  const namesOf = (drawables: readonly Drawable[]) =>
    drawables.map((drawable) => topics.find((topic) => kind.known(topic) === drawable)?.text.getValue());
  let shown: Topic[] = [];
  for (let turn = 0; turn < 200; turn++) {
    // Every 20th turn may bring up to 99 items at once, enough to fill several groups of 20; the
    // other turns add two at most.
    const [start, count] = [draw.below(shown.length + 1), draw.below(turn % 20 === 0 ? 100 : 3)];
    const hidden = topics.filter((topic) => !shown.includes(topic));
    const next = shown.toSpliced(start, draw.below(4), ...hidden.slice(0, count));
    const changed = layer.arrange(next);
    const now = next.map((topic) => kind.of(topic));
    expect(namesOf(layer.drawables)).toEqual(namesOf(now));
    const others = topics.filter((topic) => shown.includes(topic) !== next.includes(topic));
    expect(namesOf(changed).toSorted()).toEqual(others.map(({ text }) => text.getValue()).toSorted());
    shown = next;

    const moved = draw.oneOf(shown);
    if (moved) {
      places.set(moved, new Rect(draw.below(1500), 0, 8, 8));
      // Without this, the drawable would keep its old area, and its group, which may not reach the
      // new place, could be skipped in the search below.
      kind.of(moved).renew();
    }
    const area = new Rect(draw.below(1500), 0, 100, 10);
    const there = now.filter((drawable) => drawable.area.isIntersecting(area));
    expect(namesOf(layer.drawablesIn(area))).toEqual(namesOf(there));
  }
});
