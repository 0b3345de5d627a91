import { type MapPoint, Point, Size } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';
import { edit } from '../../model/live/edit.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { ELEMENT_MARGIN } from '../../model/live/measures/topicMeasures.ts';
import { TRMainNameEnum } from '../../model/properties/edits.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/** Pictures stay larger than this on both sides, in map units. */
const LEAST_SIDE = 10;

/** A frame stands around a topic's image: its right and bottom edges can be dragged, a tap beside them ends it. */
export class ResizeImageState extends AState {
  /** The image itself, without the room around it. */
  readonly #image: RectF | undefined;
  readonly #startSize: Size;
  #size: Size;
  /** Where an edge is held; nothing while none is. */
  #held: MapPoint | undefined;

  constructor(private readonly topic: PTopic) {
    super();
    this.#image = topic.box.getImageRectInMap()?.shrunkBy(ELEMENT_MARGIN);
    this.#startSize = wholeSize(this.#image?.width, this.#image?.height);
    this.#size = this.#startSize;
  }

  override onEntry(): void {
    if (this.#image) {
      this.mapVC.setResizeImageMenuRect(this.#image);
      this.mapVC.centerMapAt(this.#image.getCenter());
    } else this.goIdle();
  }

  override onExit(): void {
    this.mapVC.setResizeImageMenuRect(null);
  }

  /** What has been dragged counts; the frame alone waits for the next press. */
  override onPressLost(): void {
    this.dragend();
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
    if (!this.#held || !this.#image) return;
    this.mapVC.tryAutoPanMap(center);
    const { x, y } = this.mapVC.inverseTransform(center);
    const { width, height } = this.#startSize;
    // In proportion, by the side that has grown more.
    const scale = Math.max((width + x - this.#held.x) / width, (height + y - this.#held.y) / height);
    if (scale * Math.min(width, height) <= LEAST_SIDE) return;
    this.#size = wholeSize(scale * width, scale * height);
    this.mapVC.setResizeImageMenuRect(RectF.at(this.#image.LT, this.#size));
  }

  dragend(): void {
    if (!this.#held) return;
    if (!this.#size.equals(this.#startSize)) {
      edit(this.map, TRMainNameEnum.property_Change_Topic_imageSize, () =>
        this.topic.imageSize.changeValue(String(this.#size)),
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

/** Sizes are stored in whole units. */
const wholeSize = (width = 0, height = 0) => new Size(Math.round(width), Math.round(height));
