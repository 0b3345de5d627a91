/** States between a press and a drag: the pointer has to move some distance first, so that a shaky hand moves nothing. */
import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { THRESHOLDS } from '../input/gestures.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { Travel } from '../machine/travel.ts';

/** Enters the drag state once the pointer has moved far enough, which may be at once. */
abstract class PreDragState extends InteractionState {
  readonly #travel: Travel;

  /**
   * Only stores the points. Following the pointer has to wait for `onEntry`, since subclasses
   * assign their own fields, such as `item`, after this constructor returns, and `begin` reads
   * them.
   */
  constructor(
    protected readonly press: SurfacePoint,
    private readonly here: SurfacePoint,
  ) {
    super();
    this.#travel = new Travel(press);
  }

  /** In page pixels. */
  protected get threshold(): number {
    return THRESHOLDS.travel;
  }

  /**
   * Called when the pointer has gone far enough. Implementations must leave for another state, or
   * the next drag event would call this again. `here` is where the pointer is now.
   */
  protected abstract begin(here: SurfacePoint): void;

  /**
   * The move that led here counts too. If it was long enough, the drag begins without waiting for
   * another event.
   */
  override onEntry(): void {
    this.#follow(this.here);
  }

  drag({ center }: GestureArgs): void {
    this.#follow(center);
  }

  /**
   * The pointer didn't go far enough, so `begin` was never reached and nothing has moved.
   */
  dragend(): void {
    this.goBack();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  /**
   * Travel is measured in surface pixels, so the limit is converted first: 5 page pixels at a
   * ratio of 2 are 10 surface pixels.
   */
  #follow(here: SurfacePoint): void {
    if (this.#travel.exceeds(this.threshold * this.viewport.ratio, here)) this.begin(here);
  }
}

abstract class PreDragItemState<T extends MapItem> extends PreDragState {
  constructor(
    press: SurfacePoint,
    here: SurfacePoint,
    protected readonly item: T,
  ) {
    super(press, here);
  }
}

export class PrePanMapState extends PreDragState {
  protected begin(here: SurfacePoint): void {
    // Passes on both points: the pan takes hold of the map at the press and moves it to `here` at
    // once, so the distance spent waiting isn't lost.
    this.go('PanMapState', this.press, here);
  }
}

export class MultiSelectionPrePanState extends PreDragState {
  protected begin(here: SurfacePoint): void {
    this.go('MultiSelectionPanState', this.press, here);
  }

  /**
   * Letting go of the key ends the selecting even before the pan has begun, as it does during the
   * pan.
   */
  kb_ctrl(): void {
    this.goIdle();
  }

  kb_super(): void {
    this.goIdle();
  }
}

export class TouchSelectionPrePanState extends PreDragState {
  protected begin(here: SurfacePoint): void {
    this.go('TouchSelectionPanState', this.press, here);
  }

  /**
   * A drag that ends too early or is too short returns to selecting by touch, while `quit` ends
   * the selecting altogether.
   */
  protected override goBack(): void {
    this.go('TouchSelectionState');
  }

  override quit(): void {
    this.goIdle();
  }
}

export class PreDragTopicState extends PreDragItemState<Topic> {
  /** `holdTime` is how long the topic has been pressed, in milliseconds. */
  constructor(
    press: SurfacePoint,
    here: SurfacePoint,
    private readonly holdTime: number,
    topic: Topic,
  ) {
    super(press, here, topic);
  }

  /** Fingers must go further on some devices. */
  protected override get threshold(): number {
    // Replaces the limit that `#follow` reads at each move, so the device's own value holds for
    // fingers and the common one for a mouse.
    const { actionWasFinger, dragThreshold } = this.settings;
    return actionWasFinger ? dragThreshold : THRESHOLDS.travel;
  }

  protected begin(): void {
    // A topic that is already selected keeps the whole selection. Selecting waits until here, so
    // that a drag that is too short changes no selection.
    if (!this.item.isSelected) selectOnly(this.map, this.item);
    this.go('DragTopicState', this.item, this.press, this.holdTime, this.keys);
  }
}

export class PreDragSelectionState extends PreDragItemState<Topic> {
  /**
   * Leaves the selection alone, unlike `PreDragTopicState`, because all of it is to be dragged.
   * The item is only the topic that was pressed.
   */
  protected begin(): void {
    this.go('DragSelectionState', this.item, this.press);
  }
}

/**
 * Follows a press on a quick menu button, once the pointer has left the menu's surroundings. The
 * item is where the relationship starts, and need not be a topic.
 */
export class PreDragCreateRelationshipState extends PreDragItemState<MapItem> {
  protected begin(): void {
    this.go('DragCreateRelationshipState', this.item);
  }
}

export class PreDragCreateTopicState extends PreDragItemState<MapItem> {
  protected begin(): void {
    this.go('DragCreateTopicState', this.item);
  }
}

export class PreDragMenuOptionsState extends PreDragState {
  protected begin(): void {
    this.go('DragMenuOptionsState');
  }
}
