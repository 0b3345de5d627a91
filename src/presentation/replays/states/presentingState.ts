import type { SurfacePoint } from '../../../foundation/geometry/point.ts';
import type { GestureArgs, WheelArgs } from '../../../interaction/machine/events.ts';
import { InteractionState } from '../../../interaction/machine/state.ts';
import type { PresentationFlag } from '../../../view2d/presentingCommands.ts';
import type { Replays } from '../replays.ts';

/** The map is being presented: nobody can edit it, but everybody can pan and zoom. */
export abstract class PresentingState extends InteractionState {
  /** Set while this state is active. A pan returns to it by this flag. */
  protected abstract readonly flag: PresentationFlag;
  #press: SurfacePoint | undefined;
  #isPanning = false;

  constructor(protected readonly replays: Replays) {
    super();
  }

  protected get isPanning(): boolean {
    return this.#isPanning;
  }

  override onEntry(): void {
    this.view.flags[this.flag] = true;
    this.map.overlays.isPresented = true;
  }

  /** During a pan, the presentation goes on. */
  override onExit(): void {
    if (this.#isPanning) return;
    this.view.flags[this.flag] = false;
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
