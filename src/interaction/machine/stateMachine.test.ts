import { describe, expect, it, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { TopicType } from '../../model/properties/enums.ts';
import type { ArgsOfEvent, GestureArgs, WheelArgs } from './events.ts';
import { InteractionState } from './state.ts';
import { createHands, gestureArgs, RestingState } from './testing/hands.ts';

/** Logs what happens to it. */
class TestState extends InteractionState {
  constructor(
    readonly name: string,
    readonly said: string[],
  ) {
    super();
  }

  override onEntry() {
    this.said.push(`${this.name} entered`);
  }

  override onExit() {
    this.said.push(`${this.name} left`);
  }

  tap() {
    this.said.push(`${this.name} tap`);
  }

  drag() {
    this.said.push(`${this.name} drag`);
  }

  wheel(args: WheelArgs) {
    this.zoomByWheel(args);
  }

  moveOn() {
    this.goIdle();
  }

  wait(work: () => void) {
    return this.after(100, work);
  }
}

describe('StateMachine', () => {
  it('gives the current state the events that it answers', () => {
    const { machine, log, gesture } = createHands();
    machine.setState(new TestState('a', log));
    gesture('tap');
    gesture('drag');
    gesture('hold');
    expect(log).toEqual(['a entered', 'a tap', 'a drag']);
  });

  it('prevents the browser from acting only on answered gestures, also with the right button', () => {
    const { machine, gesture, key, log } = createHands();
    machine.setState(new TestState('a', []));
    const isPrevented = (args: ArgsOfEvent) => args.original?.defaultPrevented;
    expect(isPrevented(gesture('tap'))).toBe(true);
    expect(isPrevented(gesture('hold'))).toBe(false);
    log.length = 0;
    expect(isPrevented(gesture('tap', 0, 0, { isRight: true }))).toBe(true);
    expect(log).toEqual([]);
    class RightState extends InteractionState {
      righttap(args: GestureArgs) {
        log.push(`right at ${args.center}`);
      }
    }
    machine.setState(new RightState());
    gesture('tap', 3, 4, { isRight: true });
    expect(log).toEqual([]);
    expect(key('kb_enter')).toBe(true);
    expect(key('kb_delete')).toBe(false);
  });

  it('in every state, remembers whether something is pressed, and tells the page', () => {
    const { machine, log, gesture, key } = createHands();
    const { settings } = machine.parts;
    gesture('touch', 0, 0, { isFinger: true });
    expect([settings.actionDown, settings.actionWasFinger]).toEqual([true, true]);
    gesture('release');
    key('kb_enter');
    expect(settings.actionDown).toBe(false);
    expect(log).toEqual(['finger down', 'enter']);
  });

  it('gives each event to the gate first; a strict gate blocks all that it does not release', () => {
    const { machine, log, gesture } = createHands();
    machine.setState(new TestState('state', log));
    class Gate extends TestState {
      isStrict = false;
      override tap(args?: GestureArgs) {
        super.tap();
        if (args?.center.x === 1) args.isBlocked = !this.isStrict;
      }
    }
    const gate = new Gate('gate', log);
    machine.setGate(gate);
    log.length = 0;
    const answers = (x: number) => {
      log.length = 0;
      gesture('tap', x);
      return log.filter((entry) => entry.endsWith('tap'));
    };
    expect(answers(0)).toEqual(['gate tap', 'state tap']);
    expect(answers(1)).toEqual(['gate tap']);
    gate.isStrict = true;
    expect(answers(0)).toEqual(['gate tap']);
    expect(answers(1)).toEqual(['gate tap', 'state tap']);
    machine.setGate();
    expect(answers(0)).toEqual(['state tap']);
  });

  it('enters the states of later folders once they are registered', () => {
    const { machine, log } = createHands();
    machine.setState(new TestState('a', log));
    expect(machine.go('LoadingState3D', 'fly')).toBe(false);
    machine.add({ LoadingState3D: (steering) => new TestState(steering, log) });
    expect(machine.go('LoadingState3D', 'fly')).toBe(true);
    expect(log).toEqual(['a entered', 'a left', 'fly entered']);
  });

  it('lets a state enter another one while it is entered or left', () => {
    const { machine, log } = createHands();
    class Passing extends TestState {
      override onEntry() {
        super.onEntry();
        this.goIdle();
      }
    }
    machine.setState(new Passing('a', log));
    expect(log).toEqual(['a entered', 'a left']);
    log.length = 0;
    class Clinging extends TestState {
      override onExit() {
        super.onExit();
        this.goIdle();
        machine.setState(new TestState('c', log));
      }
    }
    machine.setState(new Clinging('b', log));
    machine.setState(new TestState('d', log));
    expect(log).toEqual(['b entered', 'b left', 'c entered', 'c left', 'd entered']);
  });

  it('cancels the timers of a state that was left, and ignores what it does later', () => {
    vi.useFakeTimers();
    const { machine } = createHands();
    const [kept, stopped, late] = [vi.fn(), vi.fn(), vi.fn()];
    const state = new TestState('a', []);
    machine.setState(state);
    state.wait(kept);
    state.wait(stopped)();
    vi.advanceTimersByTime(100);
    state.wait(late);
    const next = new TestState('b', []);
    machine.setState(next);
    vi.advanceTimersByTime(100);
    state.moveOn();
    expect([kept, stopped, late].map((work) => work.mock.calls.length)).toEqual([1, 0, 0]);
    expect([state.signal.aborted, next.signal.aborted]).toEqual([true, false]);
    vi.useRealTimers();
  });

  it('ignores input until it was unblocked as often as it was blocked', () => {
    const { machine, log } = createHands();
    const state = new TestState('a', log);
    const quit = vi.spyOn(state, 'quit');
    machine.setState(state);
    machine.block();
    machine.block();
    expect(quit).toHaveBeenCalledTimes(1);
    machine.unblock();
    expect(machine.isInState('BlockedState')).toBe(true);
    machine.cancelPress();
    expect(machine.isInState('BlockedState')).toBe(true);
    machine.unblock();
    expect(machine.isInState('BlockedState')).toBe(false);
    machine.unblock();
    machine.block();
    expect(machine.isInState('BlockedState')).toBe(true);
  });

  it('keeps the changes of others off the selected topic while a panel is open', () => {
    const { machine, map, topic } = createHands({}, 'C\n  A\n  B');
    selectOnly(map, topic('A'));
    expect(machine.isBusyWith(topic('A'))).toBe(false);
    machine.block();
    expect([topic('A'), topic('B'), undefined].map((item) => machine.isBusyWith(item))).toEqual([
      true,
      false,
      false,
    ]);
    machine.unblock();
    // Other panels don't block the map.
    machine.isSelectionInPanel = true;
    expect(machine.isBusyWith(topic('A'))).toBe(true);
    expect([undefined, map].map((item) => machine.isBusyWith(item))).toEqual([false, false]);
    selectOnly(map, null);
    expect(machine.isBusyWith(map)).toBe(true);
    selectOnly(map, topic('A'));
    machine.isSelectionInPanel = false;
    expect(machine.isBusyWith(topic('A'))).toBe(false);
  });

  it('returns to the idle state when a press is cancelled', () => {
    const left: string[] = [];
    const { machine, gesture } = createHands();
    machine.setState(new TestState('a', left));
    gesture('touch');
    machine.cancelPress();
    expect(left.at(-1)).toBe('a left');
    expect(machine.parts.settings.actionDown).toBe(false);
  });

  it('brings into view what was pasted outside the window', () => {
    const { machine, map, viewport, comeToRest } = createHands({}, 'C');
    const pasted = machine.showingNew(() => {
      const made = new Topic(map, { topicType: TopicType.floatingElement });
      made.box.setPosition(new Point(5000, 100));
      return made;
    });
    comeToRest();
    expect(viewport.pageFromMap(pasted.box.rect.bottomRight).x).toBeLessThan(1000);
  });

  it('refuses a state whose methods expect other events', () => {
    class Mistaken extends InteractionState {
      tap(args: WheelArgs) {
        this.zoomByWheel(args);
      }
    }
    const { machine } = createHands();
    // @ts-expect-error A tap brings no wheel.
    const enter = () => machine.setState(new Mistaken());
    expect(enter).not.toThrow();
    machine.setState(new RestingState());
    expect(machine.process('tap', gestureArgs('tap'))).toBe(false);
  });
});
