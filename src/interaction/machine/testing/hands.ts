import { ChangeSignal } from '../../../foundation/changeSignal.ts';
import { Matrix } from '../../../foundation/geometry/matrix.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import type { SharingChannel } from '../../../history/channel.ts';
import { createHistory } from '../../../history/history.ts';
import type { UndoRedoStack } from '../../../history/undoRedoStack.ts';
import { openTestMap } from '../../../model/live/testing/openTestMap.ts';
import type { MapRecord } from '../../../model/records/mapDocument.ts';
import { ToolTip } from '../../../view2d/tooltip.ts';
import { Viewport } from '../../../view2d/viewport.ts';
import type { Gesture, GestureName } from '../../input/gesture.ts';
import type { KeyName } from '../../input/keyNames.ts';
import { KEY_TABLE, type Shortcut } from '../../keyTable.ts';
import {
  type ArgsByEvent,
  GestureArgs,
  HoverArgs,
  KeyArgs,
  type KeyEventName,
  ShortcutArgs,
} from '../events.ts';
import { InteractionState } from '../state.ts';
import { StateMachine } from '../stateMachine.ts';
import type { StateMachineParts } from '../stateMachineParts.ts';

/** An idle state that handles only what every state handles. */
export class RestingState extends InteractionState {
  readonly item: unknown;

  constructor(item?: unknown) {
    super();
    this.item = item;
  }
}

/**
 * A state machine for tests, with functions that press and type: `hands.gesture('tap', 10, 20)`, `hands.type('Ctrl+Z')`. It
 * works on an open map with history and commands. Map points equal page points until something moves the view. `log`
 * lists what the machine has called of the view, the page and the host.
 */
export function createHands(
  parts: Partial<StateMachineParts> = {},
  stored: MapRecord | string = '',
  ratio = 1,
) {
  const log: string[] = [];
  const held = new Set<KeyName>();
  const keys = {
    ...{ shift: false, ctrl: false, super: false, space: false },
    isHeld: (name: KeyName) => held.has(name),
  };
  const pane = { width: 1000, height: 700, ratio };
  /** The kinds of the recorded edits; each entry is one undo step. */
  const steps: number[][] = [];
  let made: { stack: UndoRedoStack; viewport: Viewport } | undefined;
  const opened = openTestMap(stored, {
    partsFor: (map) => {
      const alert = (message: string) => {
        throw new Error(message);
      };
      const channel: SharingChannel = {
        isOngoing: false,
        send: (edits) => steps.push(edits.map(({ kind = 0 }) => kind)),
      };
      const stack = createHistory(map, alert);
      stack.channel = channel;
      made = { stack, viewport: new Viewport(map, () => pane) };
      made.viewport.setMatrix(Matrix.identity);
      return made;
    },
  });
  if (!made) throw new Error('The map asked for no parts');
  const { stack, viewport } = made;
  const { map, frames, settings } = opened;

  const zoomMap = viewport.zoomMap.bind(viewport);
  viewport.zoomMap = (steps, at) => {
    log.push(`zoom ${steps} at ${at}`);
    zoomMap(steps, at);
  };
  const machine = new StateMachine({
    view: { map, toolTip: new ToolTip(), viewportOf: () => viewport },
    keys,
    settings,
    activitySignal: new ChangeSignal(),
    ui: {
      touchDown(wasFinger) {
        log.push(wasFinger ? 'finger down' : 'mouse down');
        return false;
      },
      kBEnter: () => log.push('enter'),
      triggerStartNotes: () => log.push('notes'),
      triggerUserInputMenu: (_x, _y, _matrix, text) => log.push(`text box: ${text}`),
      takeText: () => true,
      writesLetters: () => true,
      onBackendEvent(name, value) {
        log.push(`${name}: ${value}`);
        return true;
      },
    },
    host: {
      openLink: (address) => log.push(`open ${address}`),
      onTapOnMap: () => log.push('tap on map'),
      doShowUserInputMenu: (_x, _y, text) => log.push(`host's text input: ${text}`),
      onInputTextDismissed: () => log.push('dismissed'),
    },
    webCloud: {
      explore: (detail) => log.push(`explore ${detail}`),
      lookup: () => log.push('look up'),
      tryAutomaticLookUp: (topic) => log.push(`look up ${topic.text.getValue()}`),
    },
    replays: { stop() {} },
    idle: (item) => new RestingState(item),
    ...parts,
  });

  const gesture = (name: GestureName, x = 0, y = 0, more: Partial<Gesture> = {}): GestureArgs => {
    const args = gestureArgs(name, x, y, more);
    machine.process(name, args);
    return args;
  };
  const hover = (x: number, y: number) => {
    const event = Object.assign(cancelable('pointermove'), { pageX: x, pageY: y });
    machine.process('hovermove', new HoverArgs(event as unknown as MouseEvent, 1));
  };
  const key = (name: KeyEventName) => machine.process<KeyEventName>(name, new KeyArgs(cancelable('key')));
  /** Presses keys of `KEY_TABLE`, now or at `timeStamp`. Returns whether the browser's own action was prevented. */
  const type = (keys: (typeof KEY_TABLE)[number]['keys'], timeStamp?: number): boolean => {
    const shortcut = KEY_TABLE.find((row) => row.keys === keys) as Shortcut;
    const event = cancelable('keydown');
    if (timeStamp !== undefined) Object.defineProperty(event, 'timeStamp', { value: timeStamp });
    machine.process('shortcut', new ShortcutArgs(shortcut, event));
    return event.defaultPrevented;
  };
  /** Runs all animations to their end. */
  const comeToRest = () => frames.run(1000, 100);

  return {
    ...opened,
    machine,
    keys,
    held,
    log,
    steps,
    gesture,
    hover,
    key,
    type,
    stack,
    viewport,
    comeToRest,
  };
}

export type Hands = ReturnType<typeof createHands>;

/** A browser event, as far as handlers use it. */
const cancelable = (type: string) => new Event(type, { cancelable: true });

export function gestureArgs(
  name: GestureName,
  x = 0,
  y = 0,
  more: Partial<Gesture> = {},
): ArgsByEvent['tap'] {
  const gesture: Gesture = {
    name,
    center: new Point(x, y),
    deltaTime: 100,
    angle: 0,
    scale: 1,
    isFinger: false,
    isSecondTap: false,
    isResting: false,
    isRight: false,
    // Node has no pointer events; handlers only prevent and stop them.
    source: cancelable('pointer') as PointerEvent,
    ...more,
  };
  return new GestureArgs(gesture, 1);
}
