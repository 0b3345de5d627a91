import { describe, expect, it, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { clipboard } from '../../model/live/clipboard/clipboard.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { TWO_TAPS } from '../input/gesture.ts';
import { RestingState } from '../machine/testing/hands.ts';
import { NOWHERE, openIdle } from './testing/idleHands.ts';

const OUTLINE = 'C\n  A\n  B\nF';

describe('text input', () => {
  it('begins with the first letter, and is one step', () => {
    const { click, type, machine, log, topic, steps, stack } = openIdle(OUTLINE);
    click('A');
    type('Character');
    expect(log).toContain('text box: A');
    machine.invoke('doChangeTopicText', 'Alpha');
    expect([topic('A').text.getValue(), steps, machine.isInState('IdleState')]).toEqual([
      'Alpha',
      [[EditKind.property_Change_Topic_Text]],
      true,
    ]);
    stack.undo();
    expect(topic('A').text.getValue()).toBe('A');
  });

  it('that stays the same is no step, and an automatic one stays automatic', () => {
    const { map, machine, type, steps } = openIdle(OUTLINE);
    const made = createSubtopic(map.topics[0] as Topic);
    selectOnly(map, made);
    steps.length = 0;
    type('Character');
    machine.invoke('doChangeTopicText', made.text.getValue());
    expect([made.text.isAutomatic(), steps]).toEqual([true, []]);
  });

  it('without a change keeps what another user has written meanwhile', () => {
    const { click, type, machine, topic, steps } = openIdle(OUTLINE);
    click('A');
    type('F2');
    topic('A').text.setValue('A, by somebody else');
    machine.invoke('doChangeTopicText', 'A');
    expect([topic('A').text.getValue(), steps]).toEqual(['A, by somebody else', []]);
  });

  it('follows its topic, and stays in view, when another user moves the topic', () => {
    const { map, click, type, machine, log, topic, comeToRest } = openIdle(OUTLINE);
    click('A');
    type('F2');
    const { rect } = topic('A').box;
    map.journal.record(0, 'sync', () => rect.setPosition(new Point(5000, 100)));
    comeToRest();
    const middle = machine.viewport.pageFromMap(rect.getCenter());
    expect([log.at(-1), middle.x < 1000]).toEqual([`onTextMoved: ${middle}`, true]);
  });

  it('goes on from what another user has made of it meanwhile', () => {
    const { map, click, type, machine, topic } = openIdle(OUTLINE);
    click('A');
    type('F2');
    map.journal.record(0, 'sync', () => topic('A').text.setValue('A and more'));
    expect(machine.seenText(topic('A'))).toBe('A and more');
  });

  it('labels a relationship', () => {
    const { map, topic, type, machine, steps } = openIdle(OUTLINE);
    const relationship = createRelationship(map, topic('A'), topic('B'));
    selectOnly(map, relationship);
    steps.length = 0;
    type('Character');
    machine.invoke('doChangeTopicText', '2 ways');
    expect([relationship?.textNode.text.getValue(), steps]).toEqual([
      '2 ways',
      [[EditKind.property_Change_Relation_Text]],
    ]);
  });

  it('that a native host cancels changes nothing, and removes the topic that was created for it', () => {
    const { click, type, machine, log, map, steps, settings } = openIdle(OUTLINE);
    settings.isInWebView = true;
    click('A');
    type('Character');
    click('B');
    expect(log).toContain("host's text input: A");
    expect(log).not.toContain('dismissed');
    machine.submitText(undefined);
    expect([steps, log.includes('dismissed')]).toEqual([[], true]);
    selectOnly(map, null);
    type('Character');
    expect(map.topics).toHaveLength(5);
    machine.submitText(undefined);
    expect(map.topics).toHaveLength(4);
  });

  it('of a native host still goes to its topic after the input has ended, also when the next one is open', () => {
    vi.useFakeTimers();
    const { type, machine, topic, settings, map, stack } = openIdle(OUTLINE);
    settings.isInWebView = true;
    for (const name of ['A', 'B', 'F']) {
      selectOnly(map, topic(name));
      machine.go('TypingState', topic(name));
    }
    const [a, b, f] = [topic('A'), topic('B'), topic('F')];
    const texts = () => [a, b, f].map(({ text }) => text.getValue());
    machine.submitText('Alpha');
    machine.submitText('B');
    expect([texts(), machine.isInState('TypingState')]).toEqual([['Alpha', 'B', 'F'], true]);
    machine.submitText('Final');
    expect([texts(), machine.isInState('IdleState')]).toEqual([['Alpha', 'B', 'Final'], true]);

    // If a host hasn't sent the text of the previous input in time, its next text is for the open input.
    machine.go('TypingState', a);
    machine.go('TypingState', b);
    vi.advanceTimersByTime(500);
    machine.submitText('Beta');
    expect(texts()).toEqual(['Alpha', 'Beta', 'Final']);

    // A topic that was created by typing a letter waits for its text.
    stack.clear();
    selectOnly(map, null);
    type('Character');
    machine.quit();
    machine.submitText('Kiosk');
    expect(map.topics.at(-1)?.text.getValue()).toBe('Kiosk');
    stack.undo();
    expect(map.topics).toHaveLength(4);
    vi.useRealTimers();
  });

  it('of a native host can return to the old one after the host has put what was typed so far on the map', () => {
    const { machine, topic, settings, map } = openIdle(OUTLINE);
    settings.isInWebView = true;
    selectOnly(map, topic('A'));
    machine.go('TypingState', topic('A'));
    machine.commands.changeText(map, 'Alp');
    machine.submitText('A');
    expect(topic('A').text.getValue()).toBe('A');
  });

  it('of a native host arrives also when its first answer comes after it was opened again', () => {
    vi.useFakeTimers();
    const { machine, topic, settings } = openIdle(OUTLINE);
    settings.isInWebView = true;
    for (let times = 0; times < 2; times++) machine.go('TypingState', topic('A'));
    vi.advanceTimersByTime(500);
    machine.submitText('A');
    machine.submitText('Alpha');
    expect(topic('A').text.getValue()).toBe('Alpha');
    vi.useRealTimers();
  });

  it('of a native host that answers in time is never taken for that of the topic before', () => {
    const { machine, topic, settings } = openIdle(OUTLINE);
    settings.isInWebView = true;
    const [a, b, f] = [topic('A'), topic('B'), topic('F')];
    machine.go('TypingState', a);
    machine.go('TypingState', b);
    machine.submitText('Alpha');
    machine.submitText('B');
    machine.go('TypingState', f);
    machine.submitText('Final');
    expect([a, b, f].map(({ text }) => text.getValue())).toEqual(['Alpha', 'B', 'Final']);
  });

  it('of the page may come late if its box had lost the focus; otherwise the new topic is removed', () => {
    const { type, machine, map } = openIdle(OUTLINE);
    for (const isLeft of [false, true]) {
      selectOnly(map, null);
      type('Character');
      if (isLeft) machine.lateTexts.leaveBox();
      machine.quit();
      expect(map.topics).toHaveLength(isLeft ? 5 : 4);
      machine.submitText('Kiosk');
    }
    expect(map.topics.at(-1)?.text.getValue()).toBe('Kiosk');
  });

  it('ends with a press on another topic, which selects or drags that one', () => {
    const { press, gesture, click, type, machine, topic, selected, comeToRest, placeOf } = openIdle(OUTLINE);
    // As the page does when its text box closes.
    machine.parts.ui.touchDown = () => machine.invoke('doChangeTopicText', 'Alpha');
    click('A');
    type('Character');
    comeToRest();
    click('B');
    expect([topic('A').text.getValue(), selected()]).toEqual(['Alpha', ['B']]);
    type('Character');
    comeToRest();
    press(['touch'], 'F');
    for (const name of ['drag', 'drag', 'dragend', 'release'] as const) gesture(name, 700, 600);
    expect(placeOf('F').distanceTo(new Point(700, 600))).toBeLessThan(0.001);
  });

  it('ends with a double tap beside it, which creates the next topic, or on another one, whose text it opens', () => {
    const { press, click, type, machine, map, log } = openIdle(OUTLINE);
    let isOpen = false;
    machine.parts.ui.touchDown = () => {
      const wasOpen = isOpen;
      isOpen = false;
      if (wasOpen) machine.invoke('doChangeTopicText', 'Alpha');
      return wasOpen;
    };
    const { length } = map.topics;
    for (const place of [NOWHERE, 'B']) {
      click('A');
      type('F2');
      isOpen = true;
      click(place);
      press(['touch', 'doubletap', 'release'], place, { isSecondTap: true });
    }
    expect([map.topics.length, log.at(-1)]).toEqual([length + 1, 'text box: B']);
  });

  it.each([
    ['creates the next topic after a new text', 'Alpha', 1],
    ['only closes a text in which nothing was written', 'A', 0],
  ])('that ends with a double tap of a finger beside it %s', (_, text, created) => {
    const { press, click, type, machine, map } = openIdle(OUTLINE);
    const { length } = map.topics;
    click('A');
    type('F2');
    machine.parts.ui.touchDown = () => {
      if (!machine.isInState('TypingState')) return false;
      machine.invoke('doChangeTopicText', text);
      return true;
    };
    click(NOWHERE, { isFinger: true });
    press(['touch', 'doubletap', 'release'], NOWHERE, { isFinger: true, isSecondTap: true });
    expect(map.topics.length - length).toBe(created);
  });

  it('that opens during a press goes on after it, and takes only letters from the key that has opened it', () => {
    const { press, click, type, machine } = openIdle(OUTLINE);
    click('A');
    press(['touch'], 'B');
    type('Character');
    press(['tap', 'release'], 'B');
    expect([machine.isInState('TypingState'), type('Character'), type('Enter')]).toEqual([true, false, true]);
  });

  it('that is long is brought into view as a whole, a moment after a press beside it', () => {
    vi.useFakeTimers();
    const { click, type, machine, topic, comeToRest, viewport, placeOf } = openIdle(OUTLINE);
    machine.parts.ui.touchDown = () => machine.invoke('doChangeTopicText', 'Everybody from the house');
    viewport.setMatrix(viewport.getCurrentMatrix().translate(960 - placeOf('A').x, 0));
    click('A');
    type('Character');
    comeToRest();
    click(new Point(300, 650));
    const end = () => viewport.pageFromMap(topic('A').box.rect.bottomRight).x;
    expect(end()).toBeGreaterThan(viewport.windowSize.width);
    vi.advanceTimersByTime(TWO_TAPS);
    comeToRest();
    expect(end()).toBeLessThan(viewport.windowSize.width);
    vi.useRealTimers();
  });
});

describe('keys', () => {
  it('create a topic where the user has clicked if nothing is selected, and only one if pressed together', () => {
    const { click, type, map } = openIdle(OUTLINE);
    click(NOWHERE);
    type('Enter');
    type('Tab');
    expect([map.topics.length, map.lastSelectedTopic?.box.center]).toEqual([5, NOWHERE]);
  });

  it.each([
    ['pressed one after the other', ['Tab', 'Tab'], 150],
    ['pressed fast, but on another topic', ['Tab', 'Left', 'Tab'], 30],
  ] as const)('make two topics also where a busy page handles them at once: %s', (_, keys, pause) => {
    const { click, type, map } = openIdle('C\n  A');
    click('A');
    keys.forEach((key, index) => void type(key, 1000 + index * pause));
    expect(map.topics).toHaveLength(4);
  });

  it('continue from the topic that was selected last if none is selected, but delete nothing there', () => {
    const { click, type, topic, map, selected, comeToRest, stack } = openIdle('C\n  A\n  B\n  D');
    const press = (keys: Parameters<typeof type>[0]) => {
      type(keys);
      comeToRest();
    };
    click('B');
    click('B');
    press('Down');
    expect(selected()).toEqual(['D']);
    click('B');
    press('Delete');
    press('Delete');
    expect([selected(), map.topics.length]).toEqual([[], 3]);
    press('Tab');
    expect(map.lastSelectedTopic?.parent).toBe(topic('D'));
    stack.undo();
    comeToRest();
    expect(selected()).toEqual([]);
  });

  it('begin a new topic by a letter while nothing is selected, instead of writing over the last one', () => {
    const { click, type, topic, map, log } = openIdle('C\n  A');
    click('A');
    type('Esc');
    type('Character');
    expect(map.lastSelectedTopic).toBe(map.floats[0]);
    expect([topic('A').text.getValue(), log.includes('text box: A')]).toEqual(['A', false]);
  });

  it.each([
    ['letters at once', 'Character', 500, true],
    ['F2 at any time', 'F2', 5000, true],
    ['but no letters once one has seen that', 'Character', 1100, false],
  ] as const)('write on a topic that a second click has deselected: %s', (_, key, pause, isMeant) => {
    const { click, type, topic, map, selected, log } = openIdle('C\n  A');
    click('A');
    click('A');
    expect(selected()).toEqual([]);
    type(key, performance.now() + pause);
    expect([map.lastSelected === topic('A'), log.includes('text box: A')]).toEqual([isMeant, isMeant]);
    expect(map.floats).toHaveLength(isMeant ? 0 : 1);
  });

  it('copy nothing while nothing looks selected, also right after a second click has deselected a topic', () => {
    const { click, type, map } = openIdle('C\n  A');
    map.ports.settings.useSystemClipboard = false;
    for (const isSelected of [true, false]) {
      click('A');
      type('Ctrl+C');
      expect(clipboard.object !== null).toBe(isSelected);
    }
  });

  it('begin a new central topic in an emptied map', () => {
    const { click, type, map, comeToRest } = openIdle('C\n  A');
    click('C');
    type('Delete');
    comeToRest();
    expect(map.topics).toEqual([]);
    type('Tab');
    expect([map.lastSelectedTopic, map.topics.length]).toEqual([map.central, 1]);
  });

  it('make callouts with Shift, and delete', () => {
    const { click, type, topic, map, comeToRest } = openIdle(OUTLINE);
    click('A');
    type('Shift+Tab');
    expect(map.lastSelected).toBe(topic('A').callouts[0]);
    type('Backspace');
    comeToRest();
    expect(topic('A').callouts).toEqual([]);
  });
});

it('letters and Backspace keep the selected text after an update has reloaded the page', () => {
  const { click, type, topic, map, machine } = openIdle(OUTLINE);
  click('A');
  map.userState.mayHaveLostKeys = true;
  type('Backspace');
  expect(map.selectedItems).toEqual([topic('A')]);
  type('Character');
  machine.invoke('doChangeTopicText', 'next');
  expect([topic('A').text.getValue(), map.lastSelectedTopic?.text.getValue()]).toEqual(['A', 'next']);
});

describe('the map', () => {
  const start = (hands: ReturnType<typeof openIdle>) => {
    hands.press(['touch'], NOWHERE);
    hands.gesture('drag', 750, 650);
    return () => hands.viewport.pageFromMap(new Point()).x;
  };

  it('glides on after a swipe, and stops where it is pressed', () => {
    const hands = openIdle(OUTLINE);
    const { gesture, frames, machine, click } = hands;
    const offset = start(hands);
    const throwIt = () => {
      for (const name of ['swipe', 'dragend', 'release'] as const) gesture(name, 750, 650);
    };
    throwIt();
    expect(offset()).toBe(50);
    frames.run(300, 10);
    expect([offset(), machine.isInState('IdleState')]).toEqual([250, true]);

    hands.press(['touch'], NOWHERE);
    gesture('drag', 750, 650);
    throwIt();
    frames.run(50, 10);
    const caught = offset();
    expect(caught).toBeGreaterThan(300);
    click('A');
    frames.run(300, 10);
    expect([offset(), machine.isInState('IdleState')]).toEqual([caught, true]);
  });

  it('returns to the presentation that a pan has interrupted', () => {
    const hands = openIdle(OUTLINE);
    const { machine, gesture } = hands;
    const entered: unknown[] = [];
    machine.add({
      AnimateCreationState: (map) => {
        entered.push(map ? 'begins' : 'goes on');
        return new RestingState();
      },
    });
    machine.commands.creationEnter(hands.map);
    machine.presentation = 'AnimateCreationState';
    machine.go('PanMapState', NOWHERE, NOWHERE);
    gesture('dragend');
    expect(entered).toEqual(['begins', 'goes on']);
  });

  it('answers keys at once while it glides', () => {
    const hands = openIdle(OUTLINE);
    start(hands);
    for (const name of ['swipe', 'dragend', 'release'] as const) hands.gesture(name, 750, 650);
    selectOnly(hands.map, hands.topic('A'));
    hands.type('Tab');
    expect(hands.topic('A').children).toHaveLength(1);
  });

  it('is zoomed by two fingers about the place of the press', () => {
    const { press, gesture, viewport, machine } = openIdle(OUTLINE);
    press(['touch'], NOWHERE);
    for (const scale of [1.1, 1.5, 1.2]) {
      gesture('pinch', 600, 600, { scale });
      gesture('pinchout', 600, 600, { scale });
    }
    expect(viewport.scale).toBeCloseTo(1.2);
    expect(viewport.pageFromMap(NOWHERE).distanceTo(NOWHERE)).toBeLessThan(0.001);
    gesture('release', 600, 600);
    expect(machine.isInState('IdleState')).toBe(true);
  });
});
