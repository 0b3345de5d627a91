import { describe, expect, it, vi } from 'vitest';
import * as numbers from '../../foundation/geometry/numbers.ts';
import { Point } from '../../foundation/geometry/point.ts';
import { removeItem } from '../../history/removeItem.ts';
import { coversOthers } from '../../model/live/clearance/offsetToFreePlace.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { LookupMenuAction, QuickMenuAction } from '../../model/properties/viewEnums.ts';
import { createHands, type Hands } from '../machine/testing/hands.ts';
import { openIdle } from './testing/idleHands.ts';

const { createRelationshipByDrag, createTopicByDrag, menuOptions, none } = QuickMenuAction;
const PRESS = new Point(500, 300);
const OUTLINE = 'C\n  A\n    A1\n  B';

function click({ gesture }: Hands, how: 'tap' | 'hold' = 'tap') {
  gesture(how, PRESS.x, PRESS.y);
  gesture('release', PRESS.x, PRESS.y);
}

describe('a button of the quick menu', () => {
  const press = (action: QuickMenuAction, hands = createHands({}, OUTLINE)) => {
    const { map, topic, machine } = hands;
    selectOnly(map, topic('B'));
    map.overlays.quickMenu = PRESS;
    machine.go('QuickMenuState', action, topic('A'), PRESS);
    return hands;
  };

  it('makes a subtopic, or a callout with Shift, also after a long press', () => {
    for (const shift of [false, true]) {
      const hands = createHands({}, OUTLINE);
      const { topic, map, keys, settings, steps, log } = hands;
      settings.openKeyboardOnNewTopic = true;
      keys.shift = shift;
      press(createTopicByDrag, hands);
      // Already held for the first letter of the text.
      keys.shift = true;
      click(hands, shift ? 'tap' : 'hold');
      expect(map.lastSelected).toBe(shift ? topic('A').callouts[0] : topic('A').children[1]);
      expect(map.overlays.quickMenu).toBeNull();
      expect(steps).toEqual([[EditKind.method_Create_Topic]]);
      expect(log).toContain('text box: ');
    }
  });

  it('creates a relationship from the item selected before, with Shift in both directions', () => {
    for (const shift of [false, true]) {
      const hands = createHands({}, OUTLINE);
      const { topic, map, keys, steps } = hands;
      keys.shift = shift;
      press(createRelationshipByDrag, hands);
      click(hands);
      expect(map.relationships[0]).toMatchObject({ ref1: topic('B'), ref2: topic('A') });
      expect(map.lastSelected).toBe(map.relationships[0]);
      expect(steps).toEqual(
        shift
          ? [[EditKind.method_Create_Relation], [EditKind.method_Create_Relation]]
          : [[EditKind.method_Create_Relation]],
      );
    }
  });

  it('creates a relationship to a new floating topic if nothing else was selected', () => {
    const hands = createHands({}, OUTLINE);
    selectOnly(hands.map, hands.topic('A'));
    hands.machine.go('QuickMenuState', createRelationshipByDrag, hands.topic('A'), PRESS);
    click(hands);
    expect(hands.map.lastSelectedTopic?.box.center.distanceTo(PRESS)).toBeCloseTo(400);
    expect(hands.steps).toEqual([[EditKind.method_Create_Topic, EditKind.method_Create_Relation]]);
  });

  it('creates one relationship for a double click, and for each later click another topic that is connected', () => {
    const { hover, click, placeOf, map, topic, viewport } = openIdle(OUTLINE);
    selectOnly(map, topic('B'));
    const place = viewport.pageFromMap(topic('A').getQuickMenuPoint(true)).plus(new Point(-5, -11));
    for (const { x, y } of [placeOf('A'), place]) hover(x, y);
    click(place);
    const [made] = map.relationships;
    click(place, { isSecondTap: true });
    expect([map.relationships, map.lastSelected]).toEqual([[made], made]);
    click(place);
    expect(map.relationships[1]?.ref1).toBe(topic('A'));
    expect(map.lastSelectedTopic?.isFloating).toBe(true);
    selectOnly(map, topic('B'));
    click(place);
    expect(map.relationships[2]).toMatchObject({ ref1: topic('B'), ref2: topic('A') });
  });

  it('creates that topic beside others, not on them', () => {
    const hands = createHands({}, `${OUTLINE}\nF`);
    const { machine, map, topic } = hands;
    vi.spyOn(numbers, 'randomPointLeftFirst').mockReturnValueOnce(topic('F').box.center);
    selectOnly(map, topic('A'));
    machine.go('QuickMenuState', createRelationshipByDrag, topic('A'), PRESS);
    click(hands);
    const end = map.lastSelectedTopic;
    expect([end?.isFloating, end && coversOthers(end)]).toEqual([true, false]);
    expect(end?.box.center.distanceTo(topic('F').box.center)).toBeLessThan(100);
  });

  it('opens the notes in a page, and the text in a native host', () => {
    vi.useFakeTimers();
    const hands = press(menuOptions);
    click(hands);
    vi.runAllTimers();
    expect(hands.log).toContain('notes');
    vi.useRealTimers();

    const inHost = createHands({}, OUTLINE);
    inHost.settings.isInWebView = true;
    const idle = vi.spyOn(inHost.machine, 'goIdle');
    const followUp = vi.spyOn(inHost.machine, 'process');
    click(press(menuOptions, inHost));
    expect(idle).toHaveBeenLastCalledWith(inHost.topic('A'));
    expect(followUp).toHaveBeenLastCalledWith('needsToEditTextOnTopic', expect.anything());
  });

  it('leaves the topic under the options button to the next click', () => {
    vi.useFakeTimers();
    const { hover, click, log, selected, topic, viewport } = openIdle(OUTLINE);
    const corner = viewport.pageFromMap(topic('A').getQuickMenuPoint(true));
    hover(corner.x + 5, corner.y - 5);
    vi.advanceTimersByTime(400);
    for (const left of [['A'], []]) {
      click(corner.plus(new Point(-8, 8)));
      vi.runAllTimers();
      expect([selected(), log.filter((entry) => entry === 'notes')]).toEqual([left, ['notes']]);
    }
    vi.useRealTimers();
  });

  it('moves the topic when it is dragged by the options button that covers it', () => {
    const { hover, gesture, topic, viewport } = openIdle(OUTLINE);
    const corner = viewport.pageFromMap(topic('A').getQuickMenuPoint(true));
    const before = topic('A').box.center;
    hover(corner.x + 5, corner.y - 5);
    const { x, y } = corner.plus(new Point(-8, 8));
    for (const [name, way] of [
      ['touch', 0],
      ['drag', 100],
      ['drag', 200],
      ['dragend', 200],
      ['release', 200],
    ] as const)
      gesture(name, x + way, y + way);
    expect(topic('A').box.center.minus(before)).toMatchObject({ x: 200, y: 200 });
  });

  it.each([
    [createTopicByDrag, 'DragCreateTopicState', [[EditKind.method_Create_Topic]]],
    [
      createRelationshipByDrag,
      'DragCreateRelationshipState',
      [[EditKind.method_Create_Topic, EditKind.method_Create_Relation]],
    ],
    [menuOptions, 'DragMenuOptionsState', []],
  ] as const)('draws out what it makes; the options only close the menu (%i)', (action, state, made) => {
    const { gesture, machine, steps, map } = press(action);
    gesture('drag', 500, 600);
    expect(machine.isInState(state)).toBe(true);
    gesture('dragend', 500, 600);
    gesture('release', 500, 600);
    expect([steps, map.overlays.quickMenu]).toEqual([made, null]);
  });

  it.each<[string, (hands: Hands) => void]>([
    ['the press is lost', ({ machine }) => machine.cancelPress()],
    [
      'somebody else deletes its item',
      ({ map, topic }) => map.journal.record(0, 'sync', () => removeItem(topic('A'))),
    ],
  ])('closes with its menu when %s', (_, happen) => {
    const hands = press(createTopicByDrag);
    happen(hands);
    expect([hands.machine.isInState('QuickMenuState'), hands.map.overlays.quickMenu]).toEqual([false, null]);
  });

  it('does nothing without an item', () => {
    const { machine } = press(none);
    expect(machine.isInState('QuickMenuState')).toBe(false);
  });
});

it('the dot on a tie takes its topic off its parent, unless it is dragged', () => {
  for (const isDragged of [false, true]) {
    const hands = createHands({}, OUTLINE);
    const { topic, machine, gesture, comeToRest, steps, map } = hands;
    map.overlays.tieMenu = PRESS;
    machine.go('TieMenuState', topic('A'));
    if (isDragged) gesture('drag', 10, 10);
    gesture('release', 10, 10);
    comeToRest();
    expect(topic('A').isFloating).toBe(!isDragged);
    expect(steps).toEqual(isDragged ? [] : [[EditKind.method_Switch_Topic_Detach]]);
    expect(map.overlays.tieMenu).toBeNull();
  }
});

it('a tap on the fold sign folds a topic, and selects it', () => {
  const hands = createHands({}, OUTLINE);
  hands.machine.go('FoldTopicState', hands.topic('A'));
  click(hands);
  hands.comeToRest();
  expect(hands.topic('A').collapsed.getValue()).toBe(true);
  expect(hands.map.lastSelected).toBe(hands.topic('A'));
  expect(hands.steps).toEqual([[EditKind.property_Change_Topic_IsCollapsed]]);
});

/** Only visitors get the menu, and only where the service offers searches. */
function openForVisitor() {
  const hands = createHands({}, OUTLINE);
  hands.settings.isAnonymousUser = true;
  hands.map.surroundings.enrichmentIsOn = () => true;
  selectOnly(hands.map, hands.topic('A'));
  return hands;
}

it('the menu for web searches runs the button under which the press ends', () => {
  for (const [aside, asked] of [
    [50, ['explore 1']],
    [-50, ['look up']],
    [0, []],
  ] as const) {
    const { machine, log, gesture, map, topic } = openForVisitor();
    const { left, width, top } = topic('A').box.rect;
    machine.go('LookupMenuState', LookupMenuAction.exploreMinimal);
    expect(map.overlays.lookupMenu).toBe(topic('A'));
    gesture('release', left + width / 2 + aside, top - 40);
    expect([log, map.overlays.lookupMenu]).toEqual([asked, null]);
  }
});

it('keys search the web where the menu is offered', () => {
  const { machine, log, map, settings } = openForVisitor();
  const press = () => {
    machine.commands.lookUp(map);
    machine.commands.explore(map);
    return log;
  };
  settings.isAnonymousUser = false;
  expect(press()).toEqual([]);
  settings.isAnonymousUser = true;
  expect(press()).toEqual(['look up', 'explore 1']);
});

it('a command follows the release of a press, at its place and on its item', () => {
  const { machine, gesture, topic } = createHands({}, OUTLINE);
  machine.go('AfterTouchReleaseState', 'needsToEditTextOnTopic', topic('A'));
  const process = vi.spyOn(machine, 'process');
  const idle = vi.spyOn(machine, 'goIdle');
  const args = gesture('release', 1, 2);
  expect(idle).toHaveBeenLastCalledWith(topic('A'));
  expect(process).toHaveBeenLastCalledWith('needsToEditTextOnTopic', args);
});
