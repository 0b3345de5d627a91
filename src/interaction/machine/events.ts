/** The events that reach the interaction states, and their arguments. */
import { Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import type { Gesture, GestureName } from '../input/gesture.ts';
import type { KeyName } from '../input/keyNames.ts';
import type { Shortcut } from '../keyTable.ts';

/**
 * Each key has two events: `kb_enter_down` is the press of Enter, and `kb_enter` its release. The steps of the guided tour, which
 * come with the page, also use these names.
 */
export type KeyEventName = `kb_${KeyName}_down` | `kb_${KeyName}`;

/** What a press has asked for that has just ended, with the place where it ended. */
export type FollowUpName =
  'needsToCreateFloating' | 'needsToEditTextOnTopic' | 'needsToEditTextOnRelation' | 'needsToGoToResizeImage';

/** What other code asks of the current state. */
export type RequestName = 'quit' | 'doChangeTopicText' | 'forceShowQuickMenu';

export type ArgsByEvent = Record<GestureName | FollowUpName, GestureArgs> &
  Record<KeyEventName, KeyArgs> &
  Record<RequestName, RequestArgs> & { hovermove: HoverArgs; wheel: WheelArgs; shortcut: ShortcutArgs };

export type EventName = keyof ArgsByEvent;

/** A state's methods named after events. */
export type Handlers = { [N in EventName]?: ((args: ArgsByEvent[N]) => void) | undefined };

/** A state's methods for gestures with the right mouse button, which reach no other methods. */
export type RightHandlers = { [N in GestureName as `right${N}`]?: ((args: GestureArgs) => void) | undefined };

/** One event as the states see it. */
export abstract class ArgsOfEvent {
  /** Set to keep the event from the current state (see `Gate`). */
  isBlocked = false;
  /** `original` is the browser's event, where there is one. */
  constructor(readonly original?: Event) {}

  /** Called before a state handles the event, to prevent the browser's own action. Does nothing for keys and hovering. */
  claim(): void {}

  /** For key handlers that must keep the browser from acting (Tab, Backspace, the command key). */
  preventOriginal(): void {
    this.original?.preventDefault();
    this.original?.stopPropagation();
  }
}

/** Positions are surface pixels: page pixels times the surface's pixel ratio. */
const onSurface = (x: number, y: number, ratio: number): SurfacePoint => new Point(x * ratio, y * ratio);

export class GestureArgs extends ArgsOfEvent {
  readonly center: SurfacePoint;
  readonly gesture: Gesture;
  /** The press has closed a text or a panel of the page. */
  hasClosedPanel = false;

  constructor(gesture: Gesture, ratio: number) {
    super(gesture.source);
    this.gesture = gesture;
    this.center = onSurface(gesture.center.x, gesture.center.y, ratio);
  }

  isFinger(): boolean {
    return this.gesture.isFinger;
  }

  override claim(): void {
    this.preventOriginal();
  }
}

export class HoverArgs extends ArgsOfEvent {
  readonly center: SurfacePoint;

  constructor(event: MouseEvent, ratio: number) {
    super(event);
    this.center = onSurface(event.pageX, event.pageY, ratio);
  }
}

export class WheelArgs extends ArgsOfEvent {
  readonly center: SurfacePoint;
  /** Notches of the wheel, upwards (and to the left) positive. */
  readonly deltaX: number;
  readonly deltaY: number;

  constructor(event: MouseEvent, ratio: number, deltaX: number, deltaY: number) {
    super(event);
    this.center = onSurface(event.pageX, event.pageY, ratio);
    this.deltaX = deltaX;
    this.deltaY = deltaY;
  }

  override claim(): void {
    this.original?.preventDefault();
  }
}

export class KeyArgs extends ArgsOfEvent {}

/** Keys were pressed that `KEY_TABLE` lists. */
export class ShortcutArgs extends KeyArgs {
  /** `letters` is the text that was typed; undefined for keys that type none, and while an input method is composing. */
  constructor(
    readonly shortcut: Shortcut,
    event?: Event,
    readonly letters?: string,
  ) {
    super(event);
  }
}

export class RequestArgs extends ArgsOfEvent {
  constructor(readonly text: string) {
    super();
  }
}
