import type { GestureArgs, WheelArgs } from '../../../interaction/machine/events.ts';
import type { PTopic } from '../../../model/live/items/topic.ts';
import { keyboardMove, MoveDirection } from '../../../model/live/keyboardMove.ts';
import { letSomeTopicBeSelected, selectOnly } from '../../../model/live/selection.ts';
import { PresentingState } from './presentingState.ts';

/** A magnifying glass flies from topic to topic. What is chosen during a flight is only selected: the next one starts there. */
export class FocusLensState extends PresentingState {
  protected readonly flag = 'isFocusLensShown';

  override onExit(): void {
    super.onExit();
    if (!this.isPanning) this.mapVC.resetMatrix();
  }

  /** The pan takes hold of the map where the flight leads. */
  override drag(args: GestureArgs): void {
    this.replays.stop();
    super.drag(args);
  }

  tap({ center }: GestureArgs): void {
    const topic = this.mapVC.getTopic(center);
    if (!topic) return;
    const from = this.map.lastSelectedTopic ?? topic;
    selectOnly(this.map, topic);
    this.#fly(from, topic);
  }

  override wheel(args: WheelArgs): void {
    if (!this.replays.isPlaying) super.wheel(args);
  }

  kb_up_down(): void {
    this.#move(MoveDirection.up);
  }

  kb_down_down(): void {
    this.#move(MoveDirection.down);
  }

  kb_left_down(): void {
    this.#move(MoveDirection.left);
  }

  kb_right_down(): void {
    this.#move(MoveDirection.right);
  }

  #move(direction: MoveDirection): void {
    const from = this.map.lastSelectedTopic;
    if (!from) {
      // Somebody else has deleted what was under the glass: the next key leads on from here.
      letSomeTopicBeSelected(this.map);
      return;
    }
    keyboardMove(this.map, direction);
    this.#fly(from, this.map.lastSelectedTopic);
  }

  #fly(from: PTopic, to: PTopic | null): void {
    if (to && !this.replays.isPlaying) this.replays.lens(from, to);
  }
}
