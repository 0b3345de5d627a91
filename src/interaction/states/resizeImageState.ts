import { type MapPoint, Point } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import type { PTopic } from '../../model/live/topic.ts';
import { ELEMENT_MARGIN } from '../../model/live/topicMeasures.ts';
import { TRMainNameEnum } from '../../model/properties/edits.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/** Pictures stay larger than this on both sides, in map units. */
const LEAST_SIDE = 10;

/** A frame stands around a topic's image: its right and bottom edges can be dragged, a tap beside them ends it. */
export class ResizeImageState extends AState {
  readonly #start: RectF | undefined;
  #frame: RectF;
  /** Where an edge is held; nothing while none is. */
  #held: MapPoint | undefined;

  constructor(private readonly topic: PTopic) {
    super();
    this.#start = topic.box.getImageRectInMap()?.shrunkBy(ELEMENT_MARGIN);
    this.#frame = this.#start ?? RectF.empty;
  }

  override onEntry(): void {
    if (!this.#start) {
      this.goIdle();
      return;
    }
    this.mapVC.setResizeImageMenuRect(this.#start);
    this.mapVC.centerMapAt(this.#start.getCenter());
  }

  override onExit(): void {
    this.mapVC.setResizeImageMenuRect(null);
  }

  /** The frame waits for the next press. */
  override onPressLost(): void {
    this.#held = undefined;
  }

  override touch(args: GestureArgs): void {
    super.touch(args);
    // The view may still be gliding: it stays where the press has met it.
    this.mapVC.panMap(Point.empty);
    const isOnEdge = this.mapVC.hitTestResizeImageMenu(args.center);
    this.#held = isOnEdge ? this.mapVC.inverseTransform(args.center) : undefined;
  }

  tap(): void {
    if (!this.#held) this.goIdle();
  }

  drag({ center }: GestureArgs): void {
    if (!this.#held || !this.#start) return;
    this.mapVC.tryAutoPanMap(center);
    const { x, y } = this.mapVC.inverseTransform(center);
    const { left, top, width, height } = this.#start;
    // In proportion, by the side that has grown more.
    const scale = Math.max((width + x - this.#held.x) / width, (height + y - this.#held.y) / height);
    if (scale * Math.min(width, height) <= LEAST_SIDE) return;
    this.#frame = new RectF(left, top, scale * width, scale * height);
    this.mapVC.setResizeImageMenuRect(this.#frame);
    this.mapVC.needsRenderOfView();
  }

  dragend(): void {
    if (!this.#held || !this.#start) return;
    const size = String(this.#frame.getSize());
    if (size !== String(this.#start.getSize())) {
      this.mapVC.edit(TRMainNameEnum.property_Change_Topic_imageSize, () =>
        this.topic.imageSize.changeValue(size),
      );
    }
    this.goIdle();
  }

  override quit(): void {
    this.goIdle();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }
}
