import { AState } from './state.ts';

/** The map answers nothing while an export, the photo editor or the like is at work. */
export class BlockedState extends AState {
  override onPressLost(): void {}
}
