import type { SurfacePoint } from '../../../foundation/geometry/point.ts';
import type { GestureArgs, WheelArgs } from '../../../interaction/machine/events.ts';
import { InteractionState } from '../../../interaction/machine/state.ts';
import type { StateMachine } from '../../../interaction/machine/stateMachine.ts';
import type { Replays } from '../replays.ts';

/** The map is being presented: nobody can edit it, but everybody can pan and zoom. */
export abstract class PresentingState extends InteractionState {
  /** The name of this state, by which a pan returns to it. */
  protected abstract readonly presentation: NonNullable<StateMachine['presentation']>;
  #press: SurfacePoint | undefined;
  #isPanning = false;

  constructor(protected readonly replays: Replays) {
    super();
  }

  protected get isPanning(): boolean {
    return this.#isPanning;
  }

  override onEntry(): void {
    this.machine.presentation = this.presentation;
    this.map.overlays.isPresented = true;
  }

  /** During a pan, the presentation goes on. */
  override onExit(): void {
    if (this.#isPanning) return;
    this.machine.presentation = undefined;
    this.map.overlays.isPresented = false;
    this.replays.interrupt(this.map);
  }

  override onPressCancel(): void {
    this.#press = undefined;
  }

  override touch(args: GestureArgs): void {
    super.touch(args);
    this.#press = args.center;
  }

  drag({ center }: GestureArgs): void {
    if (!this.#press) return;
    this.#isPanning = true;
    this.go('PrePanMapState', this.#press, center);
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }
}
