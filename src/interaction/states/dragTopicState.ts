import type { SurfacePoint } from '../../foundation/point.ts';
import { settle } from '../../model/live/edit.ts';
import { backupBeforeMove, type DragTopicValues, movingWith } from '../../model/live/placement.ts';
import { canHangOn } from '../../model/live/reparent.ts';
import type { PTopic } from '../../model/live/topic.ts';
import { PMoveTypeEnum } from '../../model/properties/viewEnums.ts';
import { animatePointFlickOutBack } from '../../presentation/liveliness/tweens.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import type { HeldKeys } from '../machine/parts.ts';
import { flickOf } from '../machine/travel.ts';
import { Formation } from './formation.ts';
import { TopicMoveState } from './topicMoveState.ts';

/** A topic that is pressed longer, in milliseconds, moves without its branch. */
const LONG_PRESS = 1250;
const FLIGHT = 300;

/** The pressed topic follows the pointer, and may be dropped on another one. */
export class DragTopicState extends TopicMoveState {
  readonly #formation: Formation;
  /** Dropped on another topic it hangs there at once, without a question. */
  readonly #reParents: boolean;

  /** The keys count as they are held now, not later. */
  constructor(topic: PTopic, holdTime: number, { space, shift }: HeldKeys) {
    const isFree = space || holdTime > LONG_PRESS;
    super(startOfMove(topic, isFree, shift));
    this.#reParents = shift && !isFree;
    this.#formation = new Formation(topic, movingWith(topic, this.values.moveType));
  }

  drag({ center }: GestureArgs): void {
    if (this.isGliding) return;
    this.mapVC.tryAutoPanMap(center);
    this.#moveTo(center);
    this.mapVC.needsRender();
  }

  swipe(args: GestureArgs): void {
    const flick = flickOf(args, FLIGHT);
    if (!flick) return;
    this.isMoved = true;
    const [from, to] = [args.center, flick.to].map((point) => this.mapVC.inverseTransform(point));
    if (!from || !to) return;
    this.glide((onEnd) =>
      animatePointFlickOutBack(
        this.map.ports.frames,
        from,
        to,
        (point) => this.#formation.moveTo(point),
        onEnd,
        flick.duration,
      ),
    );
  }

  dragend({ center }: GestureArgs): void {
    if (this.isGliding) return;
    this.#moveTo(center);
    const { lastSelected: topic } = this.values;
    const target = this.mapVC.getTopicBeneath(topic, center);
    if (!target || !canHangOn(topic, target)) this.finish();
    else if (this.#reParents) this.reParent(target);
    else {
      this.isMoved = false;
      this.go('ReParentMenuState', this.values, target, center);
    }
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  #moveTo(pointer: SurfacePoint): void {
    this.isMoved = true;
    this.#formation.moveTo(this.mapVC.inverseTransform(pointer));
  }
}

function startOfMove(topic: PTopic, isFree: boolean, withCallouts: boolean): DragTopicValues {
  // It may still be gliding to its place.
  settle(topic.map);
  const freeMove = withCallouts ? PMoveTypeEnum.meAndCallouts : PMoveTypeEnum.onlyMe;
  return {
    lastSelected: topic,
    oldPoint: topic.box.center,
    moveType: isFree ? freeMove : PMoveTypeEnum.withCallouts,
    deltas: backupBeforeMove(topic),
  };
}
