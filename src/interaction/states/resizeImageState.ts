import { type MapPoint, Point, Size } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { changeImageSize } from '../../model/live/formats/formats.ts';
import type { MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { ELEMENT_MARGIN } from '../../model/live/measures/topicMeasures.ts';
import { hitTestResizeImageMenu } from '../../view2d/menus/resizeImageMenu.ts';
import type { KeyCommand } from '../keyTable.ts';
import type { GestureArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** Width and height of a picture stay larger than this, in map units. */
const MIN_SIDE = 10;

/** The factor by which each arrow key changes the size. The arrows move the right and bottom edges. */
const GROWTH: Partial<Record<KeyCommand, number>> = {
  goRight: 1.1,
  goDown: 1.1,
  goLeft: 1 / 1.1,
  goUp: 1 / 1.1,
};

/**
 * Resizes a topic's image by a frame around it: its right and bottom edges can be dragged, a tap beside them ends it. By
 * keyboard, arrows change the size and Enter applies it.
 */
export class ResizeImageState extends InteractionState {
  /** Hosts may turn this off: width and height then follow the pointer independently. */
  static keepAspect = true;

  /** The image itself, without the room around it. */
  readonly #image: Rect | undefined;
  readonly #startSize: Size;
  #size: Size;
  /** Relative to `#startSize`. */
  #scale = 1;
  /** Where an edge was pressed, and the scale and size at that time; undefined while none is held. */
  #grab: { readonly place: MapPoint; readonly scale: number; readonly size: Size } | undefined;

  constructor(private readonly topic: Topic) {
    super();
    this.#image = topic.box.getImageRect()?.shrunkBy(ELEMENT_MARGIN);
    this.#startSize = wholeSize(this.#image?.width, this.#image?.height);
    this.#size = this.#startSize;
  }

  override onEntry(): void {
    if (this.#image) {
      this.map.overlays.resizeImageMenu = this.#image;
      this.viewport.centerMapAt(this.#image.getCenter());
      this.machine.parts.ui.onBackendEvent('onNextStep', 'pictureSize');
    } else this.goIdle();
  }

  override onExit(): void {
    this.map.overlays.resizeImageMenu = null;
    this.machine.parts.ui.onBackendEvent('onNextStep', null);
  }

  override isBusyWith(item?: MapObject): boolean {
    return item === this.topic;
  }

  /** Applies the size if an edge was being dragged. Otherwise the frame stays for the next press. */
  override onPressCancel(): void {
    this.dragend();
  }

  override touch(args: GestureArgs): void {
    super.touch(args);
    // Stops the view if it is still moving.
    this.viewport.panMap(new Point());
    const isOnEdge = hitTestResizeImageMenu(this.map, this.onMap(args.center));
    this.#grab = isOnEdge
      ? { place: this.onMap(args.center), scale: this.#scale, size: this.#size }
      : undefined;
  }

  tap(): void {
    if (!this.#grab) this.goIdle();
  }

  drag({ center }: GestureArgs): void {
    if (!this.#grab) return;
    this.viewport.panNearEdge(center);
    const { x, y } = this.onMap(center).minus(this.#grab.place);
    const { scale, size } = this.#grab;
    const { width, height } = this.#startSize;
    // In proportion, by the side that has grown more.
    if (ResizeImageState.keepAspect) this.#resize(scale + Math.max(x / width, y / height));
    else this.#show(size.width + x, size.height + y);
  }

  #resize(scale: number): void {
    const { width, height } = this.#startSize;
    if (this.#show(scale * width, scale * height)) this.#scale = scale;
  }

  /** False for a size that is too small. */
  #show(width: number, height: number): boolean {
    if (!this.#image || Math.min(width, height) <= MIN_SIDE) return false;
    this.#size = wholeSize(width, height);
    this.map.overlays.resizeImageMenu = Rect.at(this.#image.topLeft, this.#size);
    return true;
  }

  dragend(): void {
    if (this.#grab) this.#apply();
  }

  #apply(): void {
    if (!this.#size.equals(this.#startSize)) {
      changeImageSize(this.map, this.#size, this.topic);
      this.viewport.bringTopicIntoSight(this.topic);
    }
    this.goBack();
  }

  /** Any key but the arrows, Enter and those for writing cancels, and does its usual work. */
  shortcut(args: ShortcutArgs): void {
    const { does } = args.shortcut;
    const growth = GROWTH[does];
    if (growth) {
      args.preventOriginal();
      this.#resize(this.#scale * growth);
    } else if (does === 'addSibling') {
      args.preventOriginal();
      this.#apply();
    } else this.leaveForShortcut(args);
  }

  kb_esc_down(): void {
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
