import type { GestureArgs, WheelArgs } from '../../../interaction/machine/events.ts';
import { topicAt } from '../../../model/live/hitTests.ts';
import { isAlive } from '../../../model/live/item.ts';
import type { Topic } from '../../../model/live/items/topic.ts';
import { lastTopic } from '../../../model/live/lastPlace.ts';
import { MoveDirection, selectNeighbour } from '../../../model/live/selectByKeys.ts';
import { selectOnly } from '../../../model/live/selection.ts';
import { PresentingState } from './presentingState.ts';

/** A magnifying glass flies from topic to topic. What is chosen during a flight is where the next one leads. */
export class FocusLensState extends PresentingState {
  protected readonly presentation = 'FocusLensState';
  /** The last topic that was chosen: the glass may still be on its way to one before it. */
  #chosen: Topic | null = null;

  override onEntry(): void {
    super.onEntry();
    this.map.overlays.focusLens = true;
    this.#chosen = this.map.lastSelectedTopic;
    this.map.selectionListeners.add(this.#leaveDeleted);
  }

  override onExit(): void {
    this.#chosen = null;
    this.map.selectionListeners.delete(this.#leaveDeleted);
    super.onExit();
    if (this.isPanning) return;
    this.map.overlays.focusLens = false;
    this.viewport.resetMatrix();
  }

  /** Ends a flight first, which jumps to its goal, so that the pan begins there. */
  override drag(args: GestureArgs): void {
    this.replays.stop();
    super.drag(args);
  }

  tap({ center }: GestureArgs): void {
    const topic = topicAt(this.map, this.onMap(center));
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
    const { map } = this;
    const from = (!this.replays.isPlaying && map.lastSelectedTopic) || this.#goal;
    if (!from) return;
    if (from !== map.lastSelected) selectOnly(map, from);
    selectNeighbour(map, direction);
    this.#fly(from, map.lastSelectedTopic ?? from);
  }

  /** The chosen topic, or another one if a user has deleted it. */
  get #goal(): Topic | null {
    return this.#chosen && isAlive(this.#chosen) ? this.#chosen : lastTopic(this.map);
  }

  #fly(from: Topic, to: Topic): void {
    this.#chosen = to;
    if (!this.replays.isPlaying) this.replays.lens(from, to, () => this.#flyOn(to));
  }

  #flyOn(from: Topic): void {
    const to = this.#chosen && this.#goal;
    if (to && to !== from) this.#fly(from, to);
  }

  /** Flies on when the chosen topic was deleted. Waits a moment, since the topic is still there when the selection changes. */
  readonly #leaveDeleted = () => {
    queueMicrotask(() => {
      const gone = this.#chosen;
      if (gone && !isAlive(gone) && !this.replays.isPlaying) this.#flyOn(gone);
    });
  };
}
