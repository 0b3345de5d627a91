import { InteractionState } from '../../interaction/machine/state.ts';
import type { Space } from './space.ts';

const NO_WEBGL = 'This browser cannot show the map in 3D: its WebGL is missing or turned off.';
const FAILED = 'The 3D view could not be loaded. Check the connection and try again, or reload the page.';

/** Loads and builds the scene, while the map takes no input. If this state is left before, the map shows again at once. */
export class LoadingState3D extends InteractionState {
  #isReady = false;

  constructor(
    private readonly space: Space,
    private readonly steering: string,
  ) {
    super();
  }

  override onEntry(): void {
    const { ui, view } = this.space.parts;
    ui.onProgressStarting('loading3D', true);
    ui.show3Dmenus(true);
    // With the options that the renderer needs: it gets this same context later, as a canvas keeps its first one.
    if (!view.canvas3D?.getContext('webgl2', { antialias: true })) {
      this.#giveUp(NO_WEBGL);
      return;
    }
    this.#load().catch((error: unknown) => {
      if (this.signal.aborted) return;
      console.error(error);
      this.#giveUp(FAILED);
    });
  }

  async #load(): Promise<void> {
    const { frames, ui, view } = this.space.parts;
    const map = view.map;
    if (!map) throw new Error('No map is open');
    // Animations on the map end first.
    await new Promise<void>((resolve) => frames.stopAsync(resolve));
    const show = await this.space.load(map);
    if (this.signal.aborted) return;
    const next = show(this.steering);
    this.#isReady = true;
    this.machine.setState(next);
    ui.onProgressFinishing('loading3D', true);
  }

  #giveUp(message: string): void {
    this.goIdle();
    this.space.parts.ui.showConstraintWarning({ message: [message] });
  }

  override onExit(): void {
    if (this.#isReady) return;
    const { frames, ui } = this.space.parts;
    frames.start();
    ui.onProgressFinishing('loading3D', true);
    ui.show3Dmenus(false);
  }

  /** Loading goes on when a press is lost. */
  override onPressCancel(): void {}
}
