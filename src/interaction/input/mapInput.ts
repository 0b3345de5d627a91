import { MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import { GestureArgs, HoverArgs, WheelArgs } from '../machine/events.ts';
import type { StateMachine } from '../machine/stateMachine.ts';
import { Gestures, isUsed } from './gestures.ts';
import type { Keys } from './keys.ts';
import { notchesOf, turnPinchesIntoWheel } from './wheel.ts';

/** The page's global hook for pointer moves. Hosts may call it too, so it keeps its name. */
export interface HoverHooks {
  thor?: (eventType: string, event: MouseEvent, pointerType: string) => void;
}

interface MapInputParts {
  machine: StateMachine;
  keys: Keys;
  hooks: HoverHooks;
  /** Surface pixels for each page pixel, now. */
  ratio(): number;
  ui: Pick<UiHooks, 'touchDown' | 'wheelMe'>;
}

const MOVE_EVENTS: ReadonlySet<string> = new Set(['mousemove', 'pointermove', 'mspointermove']);

/** Fields that belong to an open panel although they may lie elsewhere in the page. */
const PANEL_FIELDS = '#link_text, #link_button, .ui-menu-item > *';

/** Passes the page's pointer, wheel and key input to the state machine. */
export class MapInput {
  readonly #surfaces: Gestures[] = [];

  constructor(private readonly parts: MapInputParts) {}

  /** Listens to the page from now on, and to gestures on this surface. */
  listen(surface: HTMLElement): void {
    const { machine, keys, hooks, ratio } = this.parts;
    hooks.thor = (eventType, event, pointerType) => {
      if (!MOVE_EVENTS.has(eventType) || pointerType === 'touch') return;
      machine.process('hovermove', new HoverArgs(event, ratio()));
    };
    document.addEventListener('pointermove', (event) => {
      // Over a control of the page, the pointer isn't on the map.
      if (event.target instanceof HTMLCanvasElement) hooks.thor?.(event.type, event, event.pointerType);
    });
    // A browser may only be kept from scrolling or zooming by listeners that are not passive.
    window.addEventListener('wheel', (event) => this.#wheel(event), { passive: false });
    turnPinchesIntoWheel();
    document.addEventListener('pointerdown', (event) => this.#pressOnPage(event));
    document.addEventListener('focusout', ({ target }) => {
      const isMap = target instanceof Element && target.matches(MAP_INPUTS);
      if (!isMap && !machine.parts.ui.writesLetters()) machine.lateTexts.leaveBox();
    });
    keys.listen(window, {
      key: (name, args) => {
        if (name === 'kb_ctrl_down' || name === 'kb_super_down') this.#endClick();
        return machine.process(name, args);
      },
      shortcut: (args) => {
        // A key that is held may steer a flight, while the mouse is pressed to look around.
        if (!(args.original instanceof KeyboardEvent && args.original.repeat)) this.#endClick();
        machine.process('shortcut', args);
      },
    });
    this.watch(surface);
  }

  /** Gestures on this surface reach the machine from now on. */
  watch(surface: HTMLElement): void {
    const { machine, ratio } = this.parts;
    const gestures = new Gestures(surface, {
      gesture: (gesture) => {
        const focused = document.activeElement;
        machine.process(gesture.name, new GestureArgs(gesture, ratio()));
        if (gesture.name === 'touch' && !gesture.isRight) blurControl(focused);
      },
      cancelled: () => machine.cancelPress(),
    });
    this.#surfaces.push(gestures);
  }

  /** Quick hands press a key while the mouse button is still down: it is meant for what they are clicking. */
  #endClick(): void {
    for (const surface of this.#surfaces) surface.endClick();
  }

  /** Ends a press that is under way, for instance because another map is opened. */
  cancelPress(): void {
    for (const surface of this.#surfaces) surface.cancelPress();
  }

  #wheel(event: WheelEvent): void {
    const { machine, ratio, ui } = this.parts;
    // Prevented in every state of the map: the browser would zoom the page with all its controls.
    if (event.ctrlKey && event.target instanceof HTMLCanvasElement) event.preventDefault();
    if (!ui.wheelMe(event)) return;
    for (const surface of this.#surfaces) surface.forgetClick();
    const { x, y } = notchesOf(event);
    machine.process('wheel', new WheelArgs(event, ratio(), x, y));
  }

  /**
   * Tells the page of presses beside the map. For those on it, `InteractionState.touch` does, and their events don't get here.
   */
  #pressOnPage(event: PointerEvent): void {
    const { machine, ui } = this.parts;
    if (!isUsed(event) || (event.target instanceof Element && event.target.matches(PANEL_FIELDS))) return;
    // The page would close its panels, which the guided tour needs.
    if (!machine.isGuided) ui.touchDown(event.pointerType === 'touch');
  }
}

/** After a press on the map, keys are for the map: blurs the control that had the focus, unless the press has focused it. */
function blurControl(focused: Element | null): void {
  if (focused !== document.activeElement || !(focused instanceof HTMLElement)) return;
  if (!focused.matches(MAP_INPUTS)) focused.blur();
}
