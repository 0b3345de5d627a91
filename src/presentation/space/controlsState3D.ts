import { MathUtils } from 'three';
import { type PagePoint, Point } from '../../foundation/geometry/point.ts';
import type { KeyName } from '../../interaction/input/keyNames.ts';
import type { GestureArgs, KeyArgs, ShortcutArgs, WheelArgs } from '../../interaction/machine/events.ts';
import { InteractionState } from '../../interaction/machine/state.ts';
import {
  type CameraControl,
  type CameraPlace,
  type CameraState,
  isResting,
  START,
  type Steering,
} from './cameras/camera.ts';
import { type Movement3D, MoveValues3D } from './cameras/moveValues.ts';
import type { Space } from './space.ts';
import type { Stage } from './stage.ts';

/** The key for each way. */
const KEYS: readonly (readonly [KeyName, Movement3D])[] = [
  ['w', 'forward'],
  ['s', 'back'],
  ['a', 'left'],
  ['d', 'right'],
  ['r', 'up'],
  ['f', 'down'],
  ['up', 'pitchUp'],
  ['down', 'pitchDown'],
  ['left', 'yawLeft'],
  ['right', 'yawRight'],
  ['q', 'rollLeft'],
  ['e', 'rollRight'],
];

/** Units along the view for each notch of the wheel. */
const NOTCH = 10;
/** Spreading fingers move the camera as if the map were at least this far away, so they can also lead through it. */
const NEAR = 100;
/** The share of the way by wheel or fingers that is left after a sixtieth of a second. */
const APPROACH_LEFT = 0.8;

const NO_DRAG = { x: 0, y: 0 };

/** The scene is shown, and the user steers its camera. */
export abstract class ControlsState3D extends InteractionState {
  protected abstract readonly steer: CameraControl;
  #momentum: Pick<CameraState, 'drift' | 'spin'> = START;
  /** Where the user has steered the camera. Flights don't change it. */
  #place: CameraPlace = START;
  #wasFlying = false;
  #wasSteered = false;
  /** Keys pressed since the last frame. On slow devices, some are down and up again between two frames. */
  readonly #pressed = new Set<KeyName>();
  #pointer: PagePoint | undefined;
  #spread = 1;
  #drag = NO_DRAG;
  /** Units still to go along the view. */
  #approach = 0;

  constructor(
    protected readonly space: Space,
    protected readonly stage: Stage,
  ) {
    super();
  }

  override onEntry(): void {
    this.stage.show(this.wake);
    if (this.stage.isLive) this.wake();
  }

  override onExit(): void {
    this.stage.hide();
  }

  /** The scene stays when a press is lost. */
  override onPressCancel(): void {}

  override touch(args: GestureArgs): void {
    super.touch(args);
    this.#pointer = args.gesture.center;
    this.#spread = 1;
  }

  drag({ gesture: { center } }: GestureArgs): void {
    const [before, now] = [this.#directionTo(this.#pointer ?? center), this.#directionTo(center)];
    this.#drag = { x: this.#drag.x + now.x - before.x, y: this.#drag.y + now.y - before.y };
    this.#pointer = center;
    this.#reportSteered();
  }

  /** The angles, in degrees, between the middle of the window and a place of the page, as the camera sees them. */
  #directionTo(place: PagePoint): Point {
    const { width, height } = this.map.viewport.windowSize;
    const distance = height / 2 / Math.tan(MathUtils.degToRad(this.stage.camera.fov) / 2);
    const angle = (offset: number) => MathUtils.radToDeg(Math.atan(offset / distance));
    return new Point(angle(place.x - width / 2), angle(place.y - height / 2));
  }

  /** Moves the camera as the wheel does: the map grows as fingers spread. */
  pinch({ gesture: { scale } }: GestureArgs): void {
    const distance = Math.max(NEAR, Math.abs(this.stage.camera.position.z) - this.#approach);
    this.#approach += distance * (1 - this.#spread / scale);
    this.#spread = scale;
    this.#reportSteered();
  }

  wheel({ deltaX, deltaY }: WheelArgs): void {
    if (Math.abs(deltaX) > 0.001) return;
    this.#approach += NOTCH * deltaY;
    this.#reportSteered();
  }

  /** Shows the page's buttons for 3D, which may be hidden on phones. */
  tap(): void {
    this.space.parts.ui.show3Dmenus(true);
  }

  kb_backspace_down(args: KeyArgs): void {
    args.preventOriginal();
  }

  kb_backspace(): void {
    this.tap();
  }

  kb_o(): void {
    this.space.record(this.map);
  }

  kb_p(): void {
    this.space.play(this.map);
  }

  kb_k(): void {
    this.space.clear(this.map);
  }

  /** Undo and redo work here too, to bring back recorded views that were removed. */
  shortcut(args: ShortcutArgs): void {
    if (['undo', 'redo'].includes(args.shortcut.does)) this.runShortcut(args);
  }

  kb_end(): void {
    if (!this.keys.shift) this.goIdle();
  }

  /** Called in every frame of a flight. By default, the flight also turns the camera. */
  protected lookInFlight(): void {}

  /** Called after a flight. By default, the user steers on from where it ended; `_before` is where the camera was before it. */
  protected land(_before: CameraPlace): void {}

  readonly #update = (milliseconds: number): void => {
    const { camera, isFlying, isLive, loop } = this.stage;
    if (isFlying) {
      // Drops what the user asks for meanwhile, which would make the camera jump at the end.
      this.#drag = NO_DRAG;
      this.#approach = 0;
      this.#pressed.clear();
      this.#wasFlying = true;
      this.lookInFlight();
      return;
    }
    if (this.#wasFlying) this.land(this.#place);
    this.#wasFlying = false;
    const { position, quaternion } = camera;
    const state = this.steer({ ...this.#momentum, position, quaternion }, this.#readSteering(), milliseconds);
    const left = this.#approach * APPROACH_LEFT ** ((milliseconds * 60) / 1000);
    position.copy(state.position);
    quaternion.copy(state.quaternion);
    camera.translateZ(left - this.#approach);
    this.#approach = left;
    this.#place = { position: position.clone(), quaternion: quaternion.clone() };
    this.#momentum = { drift: state.drift, spin: state.spin };
    const isAtRest = isResting(state) && Math.abs(left) < 0.1 && !this.#isHeld();
    if (isAtRest && !isLive) loop.clearUpdateCallback();
  };

  #readSteering(): Steering {
    const { keys } = this;
    const held = new MoveValues3D();
    // With one of these keys, letters are shortcuts of the browser.
    if (!keys.ctrl && !keys.super) {
      for (const [key, movement] of KEYS) held[movement] = Number(keys.isHeld(key) || this.#pressed.has(key));
    }
    const drag = this.#drag;
    this.#drag = NO_DRAG;
    this.#pressed.clear();
    return { move: held.move, turn: held.turn, drag };
  }

  #isHeld(): boolean {
    return KEYS.some(([key]) => this.keys.isHeld(key));
  }

  /** Updates the camera in every frame from now on, until it has come to rest. */
  protected readonly wake = (): void => this.stage.loop.registerUpdateCallback(this.#update);

  #reportSteered(): void {
    if (!this.#wasSteered) this.space.parts.ui.onBackendEvent('onSteered3D', null);
    this.#wasSteered = true;
    this.wake();
  }

  readonly #press = (key: KeyName) => (): void => {
    this.#pressed.add(key);
    this.#reportSteered();
  };

  // Keys say only that they are pressed; how long they are held is read in every frame.
  kb_w_down = this.#press('w');
  kb_s_down = this.#press('s');
  kb_a_down = this.#press('a');
  kb_d_down = this.#press('d');
  kb_r_down = this.#press('r');
  kb_f_down = this.#press('f');
  kb_q_down = this.#press('q');
  kb_e_down = this.#press('e');
  kb_up_down = this.#press('up');
  kb_down_down = this.#press('down');
  kb_left_down = this.#press('left');
  kb_right_down = this.#press('right');
}
