import type { SurfacePoint } from '../../foundation/point.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { GestureArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';
import { Travel } from '../machine/travel.ts';

/** In page pixels. */
const MOUSE_THRESHOLD = 5;

/** A topic has been pressed and the pointer moves: fingers must go further on some devices before the topic follows. */
export class PreDragTopicState extends AState {
  readonly #travel: Travel;

  /** `holdTime` is how long the topic has been pressed, in milliseconds. */
  constructor(
    private readonly press: SurfacePoint,
    private readonly here: SurfacePoint,
    private readonly holdTime: number,
    private readonly topic: PTopic,
  ) {
    super();
    this.#travel = new Travel(press);
  }

  override onEntry(): void {
    this.#follow(this.here);
  }

  drag({ center }: GestureArgs): void {
    this.#follow(center);
  }

  dragend(): void {
    this.goIdle();
  }

  #follow(here: SurfacePoint): void {
    const { actionWasFinger, dragThreshold } = this.settings;
    const threshold = actionWasFinger ? dragThreshold : MOUSE_THRESHOLD;
    if (!this.#travel.exceeds(threshold * this.mapVC.ratio, here)) return;
    if (!this.topic.isSelected) selectOnly(this.map, this.topic);
    this.go('DragTopicState', this.topic, this.press, this.holdTime, this.keys);
  }
}
