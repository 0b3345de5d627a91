import { Point } from '../../../foundation/point.ts';
import { createSettings } from '../../../foundation/settings.ts';
import type { Gesture, GestureName } from '../../input/gesture.ts';
import { type ArgsByEvent, GestureArgs, KeyArgs, type KeyEventName } from '../events.ts';
import { Machina } from '../machina.ts';
import type { MachinaParts } from '../parts.ts';
import { AState } from '../state.ts';

/** A resting state that answers nothing but what every state does. */
export class RestingState extends AState {
  readonly item: unknown;

  constructor(item?: unknown) {
    super();
    this.item = item;
  }
}

/** A machine in a test, with hands that press and type: `hands.gesture('tap', 10, 20)`, `hands.key('kb_enter')`. */
export function createHands(parts: Partial<MachinaParts> = {}) {
  const log: string[] = [];
  const keys = { shift: false, ctrl: false, super: false, space: false };
  const machina = new Machina({
    mapVC: {
      needsRender: () => log.push('render'),
      zoomMap: (steps, at) => log.push(`zoom ${steps} at ${at}`),
    },
    keys,
    settings: createSettings(),
    page: {
      touchDown: (wasFinger) => log.push(wasFinger ? 'finger down' : 'mouse down'),
      kbEnter: () => log.push('enter'),
    },
    idle: (item) => new RestingState(item),
    isTourOn: () => false,
    ...parts,
  });

  const gesture = (name: GestureName, x = 0, y = 0, more: Partial<Gesture> = {}): GestureArgs => {
    const args = gestureArgs(name, x, y, more);
    machina.process(name, args);
    return args;
  };
  const key = (name: KeyEventName) => machina.process<KeyEventName>(name, new KeyArgs(cancelable('key')));

  return { machina, keys, log, gesture, key };
}

export type Hands = ReturnType<typeof createHands>;

/** The browser's part of an event, as far as handlers use it. */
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
    isRight: false,
    // Node has no pointer events; handlers only prevent and stop them.
    source: cancelable('pointer') as PointerEvent,
    ...more,
  };
  return new GestureArgs(gesture, 1);
}
