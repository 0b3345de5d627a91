/*
 * Starts the swaying on entry and leaves its end to the inherited exit, while single keys go idle
 * or switch the blur and the shadows.
 */
import { PresentingState } from './presentingState.ts';

/** Every topic sways around its place. */
export class OscillateState extends PresentingState {
  protected readonly presentation = 'OscillateState';

  override onEntry(): void {
    super.onEntry();
    // Runs again when a pan returns here, and then changes nothing.
    this.replays.sway(this.map);
  }

  override quit(): void {
    this.goIdle();
  }

  kb_home_down(): void {
    this.goIdle();
  }

  kb_end_down(): void {
    this.goIdle();
  }

  kb_esc_down(): void {
    this.goIdle();
  }

  kb_pageup_down(): void {
    this.replays.switchBlur();
  }

  kb_pagedown_down(): void {
    const { frames } = this.map.ports;
    frames.skipShadow = !frames.skipShadow;
  }
}
