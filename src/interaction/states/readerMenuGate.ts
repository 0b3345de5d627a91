import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import { ReaderMenuAction } from '../../model/properties/viewEnums.ts';
import { highlightReaderMenu } from '../../view2d/menus/readerMenu.ts';
import type { GestureArgs, HoverArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import type { Gate } from '../machine/stateMachine.ts';

/** How long tips are hidden while a button moves the map: a little longer than the animation, in milliseconds. */
const ZOOM_MS = 251;
const TRAVEL_MS = 1001;

/**
 * The viewer's toolbar on the map. A press that begins on a button belongs to the toolbar until it ends, and acts when it
 * ends there too; every other press is the map's.
 */
export class ReaderMenuGate extends InteractionState implements Gate {
  #pressed = ReaderMenuAction.none;

  /** `openProduct` is what the first button does: it leads out of the map. */
  constructor(private readonly openProduct: () => void) {
    super();
  }

  override touch(args: GestureArgs): void {
    this.#pressed = this.#highlight(args.center);
    this.#keep(args);
  }

  override release(args: GestureArgs): void {
    const pressed = this.#pressed;
    this.#keep(args);
    this.#pressed = ReaderMenuAction.none;
    if (pressed === ReaderMenuAction.none) return;
    const isSame = this.#highlight(args.center) === pressed;
    // After a touch, no button stays highlighted.
    if (args.isFinger()) this.map.overlays.readerMenuAction = ReaderMenuAction.none;
    // Many people tap twice, which would end the replay that has just begun.
    const isTooMuch = pressed === ReaderMenuAction.presentCreation && args.gesture.isSecondTap;
    if (isSame && !isTooMuch) this.#run(pressed);
  }

  hovermove({ center: place }: HoverArgs): void {
    this.#highlight(place);
  }

  /** The toolbar has a fixed place on the page, not on the map. */
  #highlight(place: SurfacePoint): ReaderMenuAction {
    return highlightReaderMenu(this.map, place.dividedBy(this.viewport.ratio));
  }

  readonly drag = (args: GestureArgs): void => this.#keep(args);
  readonly dragend = this.drag;
  readonly hold = this.drag;
  readonly tap = this.drag;
  readonly doubletap = this.drag;
  readonly pinchin = this.drag;
  readonly pinchout = this.drag;

  // Does nothing: the current state handles Enter, and the inherited method would handle it a second time.
  override kb_enter(): void {}

  #keep(args: GestureArgs): void {
    if (this.#pressed !== ReaderMenuAction.none) args.isBlocked = true;
  }

  /** Changes the view itself: the commands for that would first end a presentation in which the topics sway. */
  #run(action: ReaderMenuAction): void {
    const { keys, map, toolTip, viewport } = this;
    switch (action) {
      case ReaderMenuAction.Tessaly:
        this.openProduct();
        break;
      case ReaderMenuAction.zoomPlus:
      case ReaderMenuAction.zoomMinus:
        toolTip.blockedForTime(ZOOM_MS);
        viewport.zoomAtMiddle(action === ReaderMenuAction.zoomPlus ? 1 : -1);
        break;
      case ReaderMenuAction.center:
        toolTip.blockedForTime(TRAVEL_MS);
        viewport.resetMatrix();
        break;
      case ReaderMenuAction.fit:
        toolTip.blockedForTime(TRAVEL_MS);
        if (keys.shift) viewport.resetMatrix();
        else viewport.fitWholeMap();
        break;
      case ReaderMenuAction.presentCreation:
        // The page has a second button for it, and each of them ends what the other one has started.
        if (this.machine.presentation === 'AnimateCreationState') this.goIdle();
        else this.machine.commands.creationEnter(map);
    }
  }
}
