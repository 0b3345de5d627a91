/*
 * Plays whole pointer and key gestures on a small map, to check what comes of dragging a topic or
 * relationship out of a topic, and of a relationship that waits for its second end. The cases put
 * the state machine straight into the state under test, without the quick menu. They then read the
 * map, its overlays, the log and `steps`, which holds one list of edit kinds for each undo step.
 * An empty `steps` therefore means that nothing was recorded.
 */
import { describe, expect, it } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { removeItem } from '../../history/removeItem.ts';
import { coversOthers } from '../../model/live/clearance/offsetToFreePlace.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { createHands, type Hands } from '../machine/testing/hands.ts';

/**
 * Serves as a page position in gestures and as a map position in expectations, so the view must
 * show both systems alike.
 */
const FREE = new Point(800, 600);

/** The relationships from and to topics, by their texts; new topics have none yet. */
const links = ({ map, topic }: Hands) => {
  const names = new Map(['C', 'A', 'B', 'F'].map((name) => [topic(name), name]));
  // Compares by identity, since an end may be something other than a topic. A boundary or a line
  // would be called 'new' too.
  const nameOf = (item: unknown) => [...names].find(([known]) => known === item)?.[1] ?? 'new';
  return map.relationships.map(({ ref1, ref2 }) => `${nameOf(ref1)}-${nameOf(ref2)}`);
};

/**
 * Indentation makes A and B subtopics of C, while F stands apart. Counts of topics below start
 * from these four.
 */
const open = () => createHands({}, 'C\n  A\n  B\nF');

/**
 * The release is what creates: DragOutState does nothing on dragend, so a drag without the last
 * event would leave the map unchanged.
 */
function drawTo({ gesture }: Hands, { x, y }: Point) {
  gesture('drag', x, y);
  gesture('dragend', x, y);
  gesture('release', x, y);
}

describe('a topic that is dragged out of another one', () => {
  it.each([
    [false, 'children'],
    [true, 'callouts'],
  ] as const)('stands where it is dropped (Shift: %s)', (shift, list) => {
    const hands = open();
    const { topic, machine, keys, settings, steps, map, log } = hands;
    // Lets the new topic open the text box, which the last expectation looks for in the log.
    settings.openKeyboardOnNewTopic = true;
    // `createTopicForUser` gets the map, the kind and the place, but not the start item, so A is
    // selected as well as passed to the state.
    selectOnly(map, topic('A'));
    machine.go('DragCreateTopicState', topic('A'));
    // Pressed only after the state was entered, which is early enough, since `create` reads it at
    // the release.
    keys.shift = shift;
    hands.gesture('drag', 500, 500);
    expect(map.overlays.tiePreview).not.toBeNull();
    drawTo(hands, FREE);
    const [made] = topic('A')[list];
    expect(made?.box.center.equals(FREE)).toBe(true);
    expect(map.lastSelected).toBe(made);
    expect(map.overlays.tiePreview).toBeNull();
    // A callout is recorded under the same kind as a subtopic.
    expect(steps).toEqual([[EditKind.method_Create_Topic]]);
    expect(log).toContain('text box: ');
  });

  it('is not created when the press is cancelled', () => {
    const hands = open();
    hands.machine.go('DragCreateTopicState', hands.topic('A'));
    hands.gesture('drag', FREE.x, FREE.y);
    // The press ends without a release, so `create` is not reached, but `onExit` still takes the
    // preview away.
    hands.machine.cancelPress();
    expect(hands.steps).toEqual([]);
    expect(hands.map.overlays.tiePreview).toBeNull();
  });
});

describe('a relationship that is dragged out of a topic', () => {
  it('covers no topic by the new one that it creates when it just misses it', () => {
    const hands = open();
    const { machine, map, topic, viewport } = hands;
    machine.go('DragCreateRelationshipState', topic('A'));
    const { left, top } = topic('F').box.rect;
    // Four units left of and above F's corner misses F, so a floating topic is made. Centred right
    // there it would overlap F, so it has to give way.
    drawTo(hands, viewport.pageFromMap(new Point(left - 4, top - 4)));
    const made = map.lastSelectedTopic;
    expect([made?.isFloating, made && coversOthers(made)]).toEqual([true, false]);
  });

  // Each row holds a title, Shift, the end as a topic's text or a free point, the expected links,
  // and the edit kinds within the single undo step.
  it.each<[string, boolean, Point | string, string[], number[]]>([
    ['another topic', false, 'B', ['A-B'], [EditKind.method_Create_Relation]],
    ['its own topic', false, 'A', ['A-A'], [EditKind.method_Create_Relation]],
    [
      'another topic, with Shift',
      true,
      'B',
      ['A-B', 'B-A'],
      [EditKind.method_Create_Relation, EditKind.method_Create_Relation],
    ],
    [
      'the empty map',
      false,
      FREE,
      ['A-new'],
      [EditKind.method_Create_Topic, EditKind.method_Create_Relation],
    ],
    [
      'the empty map, with Shift',
      true,
      FREE,
      ['A-new', 'new-A'],
      [EditKind.method_Create_Topic, EditKind.method_Create_Relation, EditKind.method_Create_Relation],
    ],
  ])('leads to %s, as one undo', (_, shift, end, expected, step) => {
    const hands = open();
    const { topic, machine, steps, map, stack, comeToRest } = hands;
    hands.keys.shift = shift;
    machine.go('DragCreateRelationshipState', topic('A'));
    drawTo(hands, typeof end === 'string' ? topic(end).box.center : end);
    expect(links(hands)).toEqual(expected);
    expect(steps).toEqual([step]);
    // The new item is selected, so that its text can be typed.
    expect(map.lastSelected).toBe(typeof end === 'string' ? map.relationships[0] : map.floats.at(-1));
    stack.undo();
    comeToRest();
    // One undo takes back the new topic together with its relationships, leaving the four topics
    // from `open`.
    expect([map.relationships.length, map.topics.length]).toEqual([0, 4]);
  });

  it('ends at a boundary, and at another relationship only where that is allowed', () => {
    for (const isAllowed of [false, true]) {
      const hands = open();
      const { topic, machine, map, settings, comeToRest } = hands;
      settings.advancedRelationships = isAllowed;
      const line = createRelationship(map, topic('A'), topic('F'));
      comeToRest();
      machine.go('DragCreateRelationshipState', topic('B'));
      // The drag ends on the middle of the line. Unless `advancedRelationships` is on, the state
      // treats that as empty map and connects to a new floating topic instead.
      drawTo(hands, line?.getPoint50() ?? FREE);
      const end = map.relationships.at(-1)?.ref2;
      expect(end).toBe(isAllowed ? line : map.floats.at(-1));

      const boundary = createBoundary(map, [topic('F')]);
      comeToRest();
      machine.go('DragCreateRelationshipState', topic('B'));
      // This point, just inside the boundary's top left corner, hits the boundary and not F within
      // it. The setting concerns relationships only, so both rounds expect the same end.
      const corner = boundary?.getAnchorRect().topLeft.plus(new Point(6, 20)) ?? FREE;
      drawTo(hands, corner);
      expect(map.relationships.at(-1)?.ref2).toBe(boundary);
    }
  });
});

describe('a relationship that waits for its second end', () => {
  it('follows the pointer, and ends at the item that is clicked', () => {
    const hands = open();
    const { topic, machine, map, hover, gesture, steps, log } = hands;
    selectOnly(map, topic('A'));
    // Unlike the drag state, this one is given no start item, so A must be selected beforehand.
    machine.go('HoverCreateRelationshipState');
    expect(log).toContain('onNextStep: otherEnd');
    expect(log).not.toContain('onNextStep: null');
    const { x, y } = topic('B').box.center;
    hover(x, y);
    expect(map.overlays.relationshipPreview?.p2.equals(new Point(x, y))).toBe(true);
    // A cancelled press does not end the waiting: the tap that follows still connects A and B.
    machine.cancelPress();
    gesture('tap', x, y);
    expect(links(hands)).toEqual(['A-B']);
    expect(log).toContain('onNextStep: null');
    expect(steps).toEqual([[EditKind.method_Create_Relation]]);
    expect(map.overlays.relationshipPreview).toBeNull();
    expect(machine.isInState('HoverCreateRelationshipState')).toBe(false);
  });

  it('is moved by arrows and confirmed by Enter; Escape and other keys cancel it, and letters write nothing', () => {
    const hands = open();
    const { topic, machine, map, type, key, steps, log } = hands;
    const isWaiting = () => machine.isInState('HoverCreateRelationshipState');
    const begin = () => {
      selectOnly(map, topic('A'));
      machine.go('HoverCreateRelationshipState');
    };
    begin();
    key('kb_esc_down');
    expect(isWaiting()).toBe(false);
    begin();
    type('Character');
    // No arrow has chosen an end yet, so Enter confirms nothing. The state goes on waiting and the
    // log asks for another end.
    type('Enter');
    expect(isWaiting()).toBe(true);
    expect(log.at(-1)).toBe('onNextStep: anotherEnd');
    type('Down');
    // The arrow selects a topic, and Enter then takes that one as the second end.
    const end = map.lastSelectedTopic;
    expect(map.overlays.relationshipPreview).not.toBeNull();
    type('Enter');
    expect([steps, map.relationships[0]?.ref2, isWaiting()]).toEqual([
      [[EditKind.method_Create_Relation]],
      end,
      false,
    ]);
  });

  it.each(['HoverCreateRelationshipState', 'DragCreateRelationshipState'] as const)(
    'is given up when somebody else deletes its first end (%s)',
    (state) => {
      const { topic, machine, map, log } = open();
      selectOnly(map, topic('A'));
      if (state === 'DragCreateRelationshipState') machine.go(state, topic('A'));
      else machine.go(state);
      // Recorded as a 'sync' change, so the deletion reaches the state from outside the user's own
      // gesture.
      map.journal.record(0, 'sync', () => removeItem(topic('A')));
      expect(machine.isInState(state)).toBe(false);
      if (state === 'HoverCreateRelationshipState') expect(log.at(-1)).toBe('onNextStep: null');
    },
  );

  it('is cancelled by a click on the empty map', () => {
    const { topic, machine, map, gesture, steps } = open();
    selectOnly(map, topic('A'));
    machine.go('HoverCreateRelationshipState');
    // The drag state would make a floating topic here; the waiting state gives up instead.
    gesture('tap', FREE.x, FREE.y);
    expect(steps).toEqual([]);
    expect(machine.isInState('HoverCreateRelationshipState')).toBe(false);
  });
});
