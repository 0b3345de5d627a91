import { elasticEaseOut } from '../../foundation/easing.ts';
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { RelationshipHandle } from '../../model/live/commands/bendRelationships.ts';
import {
  BEND_KINDS,
  type Bend,
  handlesFixedWith,
  readBend,
  recordBend,
} from '../../model/live/commands/bendRelationships.ts';
import { edit } from '../../model/live/edit.ts';
import { isAlive } from '../../model/live/item.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { MovingState } from './movingState.ts';

/** How far a swipe throws the control point, in page pixels. It swings about the target until it rests. */
const GLIDE_DISTANCE = 200;

/** A control point of a selected relationship is pressed: dragging bends the curve, a double tap takes the bend back. */
export class DragControlPointState extends MovingState {
  #before: readonly (readonly [RelationshipHandle, Bend])[] = [];
  /** A double tap has returned the control point to its automatic place. */
  #isAuto = false;

  constructor(private readonly handle: RelationshipHandle) {
    super();
  }

  protected override get map() {
    return this.handle.relationship.map;
  }

  protected begin(): void {
    const { relationship } = this.handle;
    this.#before = handlesFixedWith(this.handle).map((handle) => [handle, readBend(handle)]);
    const places = this.#before.map(
      ([{ controlPoint }]) => [controlPoint, relationship.bezier.getControlPoint(controlPoint)] as const,
    );
    for (const [controlPoint, place] of places) {
      relationship.setControlPoint(controlPoint, place);
      relationship.setControlPointAutomatic(controlPoint, false);
    }
  }

  readonly #bendTo = (place: MapPoint): void => {
    const { relationship, controlPoint } = this.handle;
    relationship.setControlPoint(controlPoint, place);
  };

  drag({ center }: GestureArgs): void {
    this.beforeMove();
    this.viewport.panNearEdge(center);
    this.#bendTo(this.onMap(center));
  }

  swipe(args: GestureArgs): void {
    this.glide(args, GLIDE_DISTANCE, elasticEaseOut, this.#bendTo);
  }

  doubletap(): void {
    if (readBend(this.handle).isAuto) return;
    this.beforeMove();
    this.#isAuto = true;
    this.finish();
  }

  /** Ends drags, taps and long presses. After a swipe, the state has been left already. */
  override release(args: GestureArgs): void {
    super.release(args);
    this.finish();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  protected record(): void {
    const { relationship, controlPoint } = this.handle;
    if (!isAlive(relationship)) return;
    edit(this.map, BEND_KINDS[controlPoint], (step) => {
      relationship.setControlPointAutomatic(controlPoint, this.#isAuto);
      for (const [handle, before] of this.#before) recordBend(step, handle, before);
    });
  }
}
