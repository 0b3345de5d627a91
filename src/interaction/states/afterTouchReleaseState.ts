import type { MapItem } from '../../model/live/item.ts';
import type { FollowUpName, GestureArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/** Waits for the end of a press; then a command follows that works where the press has ended, and on this item. */
export class AfterTouchReleaseState extends AState {
  constructor(
    private readonly followUp?: FollowUpName,
    private readonly item?: MapItem | null,
  ) {
    super();
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle(this.item);
    if (this.followUp) this.machina.process(this.followUp, args);
  }
}
