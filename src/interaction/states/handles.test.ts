/*
 * Drives three things that the pointer pulls on the map: the control points that bend a
 * relationship, the frame that resizes an image, and the rubber band that selects topics. Each
 * group has its own `open`, which builds a small map and returns helpers for the gestures and for
 * reading the result. Most cases enter the state directly; those about which item gets the press,
 * or about keys on a selected relationship, start from the idle state. `steps` holds one list of
 * edit kinds for each undo step, so an empty one means that nothing was recorded.
 */
import { describe, expect, it } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { ImageResource } from '../../model/live/pictures/resources.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { createHands } from '../machine/testing/hands.ts';
import { IdleState } from './idleState.ts';
import { ResizeImageState } from './resizeImageState.ts';
import { openIdle } from './testing/idleHands.ts';

/**
 * Need not lie on the control point: the state is entered directly, and a drag puts the point
 * right under the pointer, without keeping an offset.
 */
const START = new Point(400, 400);

describe('a control point of a relationship', () => {
  function open() {
    const hands = createHands({}, 'C\n  A\n  B');
    const { map, topic, machine, comeToRest, steps } = hands;
    const relationship = defined(createRelationship(map, topic('A'), topic('B')));
    comeToRest();
    // Creating the relationship was recorded too. The array is emptied in place, because the hands
    // keep filling this same one.
    steps.length = 0;
    // Text can be compared by value with the one taken earlier.
    const offset = () => String(relationship.bezier.getOffset(1));
    const isAuto = () => relationship.control1polar.isAutomatic();
    const press = () => {
      machine.go('DragControlPointState', { relationship, controlPoint: 1 });
      hands.gesture('touch', START.x, START.y);
    };
    // Recalculates the curve first, so that the distance is measured from the control point's
    // current place.
    const distanceTo = (x: number, y: number) => {
      relationship.recalculate();
      return relationship.bezier.getControlPoint(1).distanceTo(new Point(x, y));
    };
    const isPressed = () => machine.isInState('DragControlPointState');
    // `before` is read here, ahead of any press, so it holds the offset of the automatic place.
    return { ...hands, distanceTo, offset, isAuto, press, isPressed, before: offset() };
  }
  type Opened = ReturnType<typeof open>;

  // Leaves the control point at (450, 450) and the state finished, with one step recorded.
  const bend = ({ press, gesture }: Opened) => {
    press();
    gesture('drag', 450, 450);
    gesture('dragend', 450, 450);
    gesture('release', 450, 450);
  };

  it('follows the pointer, as one undo', () => {
    const hands = open();
    const { distanceTo, isAuto, isPressed, steps, stack, comeToRest, offset, before } = hands;
    bend(hands);
    expect(distanceTo(450, 450)).toBeLessThan(1);
    expect([isAuto(), isPressed(), steps]).toEqual([
      false,
      false,
      [[EditKind.property_Change_Relation_ControlPoint1]],
    ]);
    stack.undo();
    comeToRest();
    // The undo must bring back the automatic flag as well as the place, since `begin` turns that
    // flag off.
    expect([isAuto(), offset()]).toEqual([true, before]);
  });

  it('leaves the other control point in place, also on a line that is routed around texts', () => {
    const { map, topic, machine, gesture, stack, comeToRest } = createHands(
      {},
      'C\n  A\n    a\n    b\n    c',
    );
    changeText(topic('b'), 'a longer text');
    const relationship = createRelationship(map, topic('a'), topic('c'));
    // Makes sure that the line really has a route, with b standing between its ends; otherwise the
    // case would prove nothing about routed lines.
    expect(relationship?.route).toBeTruthy();
    if (!relationship) return;
    comeToRest();
    const other = () => {
      relationship.recalculate();
      return relationship.bezier.getControlPoint(2);
    };
    const before = other();
    machine.go('DragControlPointState', { relationship, controlPoint: 1 });
    const { x, y } = relationship.bezier.getControlPoint(1);
    gesture('touch', x, y);
    // All three events share one place, 60 to the right of and 40 above the control point that was
    // pressed.
    for (const name of ['drag', 'dragend', 'release'] as const) gesture(name, x + 60, y - 40);
    expect(other().distanceTo(before)).toBeLessThan(1);
    // Even when b grows, the other control point must hold the place that it had before the drag.
    changeText(topic('b'), 'a much longer text '.repeat(3));
    expect(other().distanceTo(before)).toBeLessThan(1);
    // The first undo takes back the longer text, the second one the bend.
    stack.undo();
    stack.undo();
    comeToRest();
    expect(other().distanceTo(before)).toBeLessThan(1);
  });

  it('is released by a tap and by a long press, which record nothing', () => {
    // Neither event moves anything, so the release finds no move to record and only leaves the
    // state.
    for (const end of ['tap', 'hold'] as const) {
      const { press, gesture, isPressed, steps } = open();
      press();
      gesture(end, START.x, START.y);
      gesture('release', START.x, START.y);
      expect([isPressed(), steps]).toEqual([false, []]);
    }
  });

  it('returns to its automatic place by a double tap', () => {
    const hands = open();
    const { press, gesture, isAuto, isPressed, steps, offset, before } = hands;
    // The point must be bent first, because `doubletap` returns early while the bend is still
    // automatic.
    bend(hands);
    press();
    gesture('doubletap', 450, 450);
    // The double tap has already finished the move, so this release must not add a third step.
    gesture('release', 450, 450);
    expect([isAuto(), offset(), isPressed(), steps]).toEqual([
      true,
      before,
      false,
      [[EditKind.property_Change_Relation_ControlPoint1], [EditKind.property_Change_Relation_ControlPoint1]],
    ]);
  });

  it('swings on after a swipe; the map has its final place at once', () => {
    const { press, gesture, distanceTo, steps } = open();
    press();
    gesture('drag', 450, 450);
    // Angle 90 points down the page: the glide distance of 200 takes y from 450 to 650, while x
    // stays at 450. The dragend and release that follow find the state already left and must add
    // no second step.
    gesture('swipe', 450, 450, { deltaTime: 100, angle: 90 });
    gesture('dragend', 450, 450);
    gesture('release', 450, 450);
    expect(distanceTo(450, 650)).toBeLessThan(1);
    expect(steps).toEqual([[EditKind.property_Change_Relation_ControlPoint1]]);
  });

  it('can be dragged also where a topic would show its quick menu', () => {
    const { map, machine, topic, viewport, press, gesture, hover, isPressed } = open();
    const corner = viewport.pageFromMap(topic('B').getQuickMenuPoint(true)).plus(new Point(10, -5));
    // Only the idle state decides by the pointer's place what is shown and pressed, so it replaces
    // the state that `open` or `press` would leave.
    machine.setState(new IdleState());
    hover(corner.x, corner.y);
    // Proves that this place does bring up the quick menu, before the control point is dragged
    // onto it.
    expect(map.overlays.quickMenu).not.toBeNull();
    press();
    for (const name of ['drag', 'dragend', 'release'] as const) gesture(name, corner.x, corner.y);
    machine.setState(new IdleState());
    // With the relationship selected, the touch has two candidates at this corner, and the control
    // point must win over the quick menu.
    selectOnly(map, map.relationships[0] ?? null);
    hover(corner.x, corner.y);
    gesture('touch', corner.x, corner.y);
    expect(isPressed()).toBe(true);
  });

  it('can be dragged also where it has come to lie on the quick menu that was clicked to connect topics', () => {
    const { hover, click, press, map, topic, viewport, machine } = openIdle('C\nA\nB');
    // Places B so that the relationship made by the click below has its second control point near
    // the clicked button.
    topic('B').box.setCenter(topic('A').box.center.plus(new Point(40, -80)));
    click('B');
    const button = viewport.pageFromMap(topic('A').getQuickMenuPoint(true)).plus(new Point(-5, -11));
    hover(button.x, button.y);
    click(button);
    const handle = viewport.pageFromMap(defined(map.relationships[0]).bezier.getControlPoint(2));
    hover(handle.x, handle.y);
    press(['touch'], handle);
    expect(machine.isInState('DragControlPointState')).toBe(true);
  });

  it('moves by keys: with the other one to a bow, and the one at the end alone to an S', () => {
    const { map, machine, stack, type, steps, comeToRest, distanceTo } = open();
    machine.setState(new IdleState());
    const relationship = defined(map.relationships[0]);
    selectOnly(map, relationship);
    const places = () =>
      [relationship.bezier.getControlPoint(1), relationship.bezier.getControlPoint(2)] as const;
    relationship.recalculate();
    const [first, second] = places();
    const ways = () => {
      relationship.recalculate();
      const [a, b] = places();
      // As after a drag, the control points may be off by half a unit.
      const rounded = (way: number) => 10 * Math.round(way / 10) + 0;
      // `rounded` goes to the nearest ten, so 39.6 counts as 40. Its `+ 0` turns -0 into 0, which
      // `toEqual` would tell apart.
      return [a.minus(first), b.minus(second)].map(({ x, y }) => [rounded(x), rounded(y)]);
    };
    // One press moves both control points by 20, so two give 40. Later, Space with Left moves only
    // the second one, by -20.
    type('Ctrl+Shift+Down');
    type('Ctrl+Shift+Down');
    expect(ways()).toEqual([
      [0, 40],
      [0, 40],
    ]);
    type('Ctrl+Space+Left');
    expect(ways()).toEqual([
      [0, 40],
      [-20, 40],
    ]);
    // Moving both control points together is recorded under the kind of the first one alone.
    expect(steps).toEqual([
      [EditKind.property_Change_Relation_ControlPoint1],
      [EditKind.property_Change_Relation_ControlPoint1],
      [EditKind.property_Change_Relation_ControlPoint2],
    ]);
    // `splice(0)` hands over the recorded steps and empties the array, so there is exactly one
    // undo for each of the three.
    for (const _ of steps.splice(0)) stack.undo();
    comeToRest();
    expect(distanceTo(first.x, first.y)).toBeLessThan(1);
    expect(relationship.control2polar.isAutomatic()).toBe(true);
  });
});

describe('the frame around an image', () => {
  /** The image is 100 by 50 units large; its frame is pulled at the right bottom corner. */
  function open() {
    const hands = createHands({}, 'C');
    const { map, topic, machine, comeToRest, gesture, viewport } = hands;
    const image = new ImageResource(map, { guid: idOf('image') });
    // The natural size is set by hand, so that no picture has to be loaded.
    image.picture = { naturalWidth: 100, naturalHeight: 50 };
    topic('C').setImage(image);
    machine.go('ResizeImageState', topic('C'));
    comeToRest();
    // Each way is counted from the corner where the touch began, not from the way before. The
    // dragend goes back to that corner, so the sizes expected below must come from the last drag
    // that had an effect.
    const pull = (...ways: [x: number, y: number][]) => {
      const corner = map.overlays.resizeImageMenu?.bottomRight ?? new Point();
      const { x, y } = viewport.pageFromMap(corner);
      gesture('touch', x, y);
      for (const [dx, dy] of ways) gesture('drag', x + dx, y + dy);
      gesture('dragend', x, y);
    };
    const size = () => String(map.overlays.resizeImageMenu?.getSize());
    const isOpen = () => machine.isInState('ResizeImageState');
    return { ...hands, pull, size, isOpen };
  }

  // The proportions stay 2 to 1: pulling 50 to the right gives 150 by 75. In the last row, the
  // first pull gives 24 by 12; the second would give 10 by 5, which is too small, so the first one
  // stands.
  it.each<[string, [number, number][]]>([
    ['150,75', [[50, 0]]],
    ['50,25', [[-50, -25]]],
    [
      '24,12',
      [
        [-76, -38],
        [-90, -45],
      ],
    ],
  ])('gives the image the size %s, as one undo', (size, ways) => {
    const { pull, topic, steps, isOpen, map } = open();
    pull(...ways);
    expect(topic('C').imageSize.getUserValue()).toBe(size);
    expect([steps, isOpen(), map.overlays.resizeImageMenu]).toEqual([
      [[EditKind.property_Change_Topic_imageSize]],
      false,
      null,
    ]);
  });

  it('need not keep the proportions if a host has turned that off', () => {
    const { pull, topic } = open();
    // This setting belongs to the class, not to one state, so it has to be set back for the cases
    // that follow.
    ResizeImageState.keepAspect = false;
    // The first pull makes the image 50 wider and 20 lower, so 150 by 30.
    pull([50, -20], [50, -45]);
    ResizeImageState.keepAspect = true;
    // The second pull has no effect: the picture would be too small.
    expect(topic('C').imageSize.getUserValue()).toBe('150,30');
  });

  // Down and Left cancel each other out, which leaves one Right: 10 wider and, in proportion, 5
  // higher. Up and Right cancel out too, so no size is stored and nothing is recorded.
  it.each([
    [
      'taken by Enter',
      ['Right', 'Down', 'Left', 'Enter'],
      '110,55',
      [[EditKind.property_Change_Topic_imageSize]],
    ],
    ['as it was after a way there and back', ['Up', 'Right', 'Enter'], undefined, []],
  ] as const)('gets a size by the arrow keys, %s', (_, keys, size, recorded) => {
    const { type, topic, steps, isOpen } = open();
    for (const key of keys) type(key);
    expect([topic('C').imageSize.getUserValue(), steps, isOpen()]).toEqual([size, recorded, false]);
  });

  it('keeps its topic from being deleted by others meanwhile', () => {
    const { machine, topic, type } = open();
    // Asked without a topic, the machine is not busy, although the frame is open: only the topic
    // whose image is being resized is held.
    expect([machine.isBusyWith(topic('C')), machine.isBusyWith()]).toEqual([true, false]);
    type('Enter');
    expect(machine.isBusyWith(topic('C'))).toBe(false);
  });

  it('keeps its size when Escape ends it', () => {
    const { type, key, topic, steps, isOpen } = open();
    type('Right');
    key('kb_esc_down');
    // The enlargement by the arrow key must leave no trace: the size is still automatic, not
    // stored as a number.
    expect([topic('C').imageSize.isAutomatic(), steps, isOpen()]).toEqual([true, [], false]);
  });

  it('fits the picture itself, so that dragging there and back changes nothing', () => {
    const { pull, topic, steps, size } = open();
    expect(size()).toBe('100,50');
    // The second drag is back at the corner where the pull began, so the size is again the
    // picture's own 100 by 50, and it stays automatic.
    pull([50, 0], [0, 0]);
    expect([topic('C').imageSize.isAutomatic(), steps]).toEqual([true, []]);
  });

  it('stays open after taps on its edges, and closes after one elsewhere', () => {
    const { gesture, viewport, map, isOpen, topic, machine } = open();
    const edge = viewport.pageFromMap(map.overlays.resizeImageMenu?.bottomRight ?? new Point());
    const middle = viewport.pageFromMap(topic('C').box.center);
    gesture('touch', edge.x, edge.y);
    gesture('tap', edge.x, edge.y);
    gesture('touch', middle.x, middle.y);
    // A touch beside the edges is not enough to close the frame: it stays open when the press is
    // cancelled, and only the completed tap closes it.
    machine.cancelPress();
    expect(isOpen()).toBe(true);
    gesture('tap', middle.x, middle.y);
    expect(isOpen()).toBe(false);
  });
});

describe('the rubber band', () => {
  const open = () => {
    const hands = createHands({}, 'C\n  A\n  B\nF');
    // F lies outside the rectangles drawn below, so it shows whether the old selection is replaced
    // or kept.
    selectOnly(hands.map, hands.topic('F'));
    // The given point is the corner that stays fixed; the pointer pulls the opposite one.
    hands.machine.go('SelectionRectangleState', new Point(900, 60));
    const selected = () => hands.map.selectedTopics.map(({ text }) => text.getValue());
    return { ...hands, selected };
  };

  it('selects the topics that it touches, and no longer those that it leaves', () => {
    const { gesture, map, selected, machine, steps } = open();
    // The rectangle now reaches from y 60 to 130 and touches both A and B. The next drag shrinks
    // it to y 80, which leaves B outside.
    gesture('drag', 205, 130);
    expect(selected()).toEqual(['A', 'B']);
    gesture('drag', 205, 80);
    gesture('dragend', 205, 80);
    gesture('release', 205, 80);
    // Selecting is not an edit, so there is nothing to undo.
    expect([selected(), map.overlays.selectionRectangle, steps]).toEqual([['A'], null, []]);
    expect(machine.isInState('SelectionRectangleState')).toBe(false);
  });

  it('is gone when the press ends without a drag', () => {
    const { gesture, selected, machine } = open();
    gesture('release', 900, 60);
    expect(machine.isInState('SelectionRectangleState')).toBe(false);
    // Without a drag, the earlier selection is not cleared.
    expect(selected()).toEqual(['F']);
  });
});
