import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectionAddOrRemove } from '../../model/live/selection.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { itemAt } from './itemAt.ts';

/** Each tap adds an item to the selection, or takes it out. */
export abstract class SelectionBaseState extends InteractionState {
  /** Where the last press began, and the topic there. */
  protected press: { readonly start: SurfacePoint; readonly topic: Topic | null } | undefined;

  override onPressCancel(): void {
    this.press = undefined;
  }

  override touch(args: GestureArgs): void {
    super.touch(args);
    this.press = { start: args.center, topic: topicAt(this.map, this.onMap(args.center)) };
  }

  tap({ center }: GestureArgs): void {
    const item = itemAt(this.map, this.onMap(center));
    if (item) selectionAddOrRemove(this.map, item);
  }
}
