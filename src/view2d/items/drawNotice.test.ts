/*
 * Checks the text that drawNotice writes, using fake pens instead of a canvas. The first test
 * turns each written text into a rectangle and compares it with the texts of all topics and the
 * selected topic's frame; the second looks at the colour passed to the pen. Both set the global
 * flag first, as drawNotice returns early without it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { select, typeTopic } from '../../model/live/testing/commands.ts';
import { fakePorts, openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { inkOf } from '../canvas/ink.ts';
import type { Pen } from '../canvas/pen.ts';
import { drawNotice } from './drawNotice.ts';

afterEach(() => vi.unstubAllGlobals());

/** The area of each text that is drawn. A letter is 6 units wide, and 10 high. */
function textsOf(draw: (pen: Pen) => void): Rect[] {
  const texts: Rect[] = [];
  let align = '';
  // Has just the methods that drawNotice calls; a call of another one would throw.
  const pen: Partial<Pen> = {
    fade() {},
    strokeLine() {},
    alignText(to) {
      align = to;
    },
    fillText(text, x, y) {
      const width = 6 * text.length;
      // End-aligned text runs to the left of x: 2 letters at x = 100 cover 88 to 100.
      texts.push(new Rect(align === 'end' ? x - width : x, y, width, 10));
    },
  };
  draw(pen as Pen);
  return texts;
}

/** How far the frame of a selected topic reaches. */
const FRAME = 6;

test('the sign of who has changed a topic covers no text, on either side of the map, and no frame covers it', () => {
  vi.stubGlobal('orvella', { global_CollaborationOngoing: true });
  const { map, topic } = openTestMap(mapOf('C', { mapStyles: fakePorts().ports.styles.startStyle() }));
  const add = (parent: Topic) => typeTopic(parent, 'What to take along');
  for (let i = 0; i < 6; i++) {
    const main = add(topic('C'));
    for (let j = 0; j < 3; j++) add(main);
  }
  const texts = map.topics.map(({ box }) => {
    const { x, y, width, height } = box.measures.text;
    return new Rect(x + box.position.x, y + box.position.y, width, height);
  });
  const isCovered = (each: Topic, others: readonly Rect[]) => {
    const signs = textsOf((pen) => drawNotice(pen, each));
    // No text counts as covered, so the test can't pass merely because nothing was drawn.
    return signs.length === 0 || signs.some((sign) => others.some((other) => other.isIntersecting(sign)));
  };
  const covered = map.topics.filter((each) => {
    each.lastUser = 'Hedgehog';
    each.showNotice('text');
    // Both states are tried, since the gap below the topic is 4 at rest and 7 when selected, just
    // beyond the frame's 6.
    select(map);
    const isCoveredAtRest = isCovered(each, texts);
    select(map, each);
    return isCoveredAtRest || isCovered(each, [each.box.rect.grownBy(FRAME), ...texts]);
  });
  expect(covered.map(({ text }) => text.getValue())).toEqual([]);
});

test('the sign of who has changed a topic can be read on a dark map', () => {
  vi.stubGlobal('orvella', { global_CollaborationOngoing: true });
  const { map, topic } = openTestMap(mapOf('C'));
  map.bgColor.setValue('0x0f3a43ff');
  const changed = topic('C');
  Object.assign(changed, { lastUser: 'Falcon', lastUserColor: '0x1b7a3d' });
  changed.showNotice('text');
  const fillText = vi.fn();
  drawNotice({ fade() {}, strokeLine() {}, alignText() {}, fillText } as Partial<Pen> as Pen, changed);
  // Argument 3 is the colour: the user's own must have given way to white.
  expect(fillText.mock.calls[0]?.[3]).toBe(inkOf('0xffffff').web);
});
