import { EasingEquations } from '../../foundation/easing.ts';
import type { MapPoint } from '../../foundation/point.ts';
import { edit } from '../../model/live/edit.ts';
import type { RelationshipHandle } from '../../model/live/hitTests.ts';
import { isAlive } from '../../model/live/item.ts';
import { TRMainNameEnum } from '../../model/properties/edits.ts';
import { TRPropertyTypeEnum } from '../../model/properties/fieldKinds.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { MovingState } from './movingState.ts';

/** How far a swipe throws it, in page pixels. It swings about the target until it rests. */
const FLIGHT = 200;

/** A control point of a selected relationship is pressed: dragging bends the curve, a double tap takes the bend back. */
export class DragControlPointState extends MovingState {
  #before = { offset: '', isAuto: false };
  /** The control point has gone back to where the editor puts it. */
  #isAuto = false;

  constructor(private readonly handle: RelationshipHandle) {
    super();
  }

  protected override get map() {
    return this.handle.relationship.map;
  }

  get #cell() {
    const { relationship, controlPoint } = this.handle;
    return controlPoint === 1 ? relationship.control1polar : relationship.control2polar;
  }

  get #offset(): string {
    const { relationship, controlPoint } = this.handle;
    return String(relationship.bezier.getCPP(controlPoint));
  }

  protected begin(): void {
    const { relationship, controlPoint } = this.handle;
    this.#before = { offset: this.#offset, isAuto: this.#cell.isAutomatic() };
    relationship.setCPAutomatic(controlPoint, false);
  }

  readonly #bendTo = (place: MapPoint): void => {
    const { relationship, controlPoint } = this.handle;
    relationship.setCP(controlPoint, place);
  };

  drag({ center }: GestureArgs): void {
    this.move();
    this.mapVC.tryAutoPanMap(center);
    this.#bendTo(this.mapVC.inverseTransform(center));
  }

  swipe(args: GestureArgs): void {
    this.fly(args, FLIGHT, EasingEquations.elasticEaseOut, this.#bendTo);
  }

  doubletap(): void {
    if (this.#cell.isAutomatic()) return;
    this.move();
    this.#isAuto = true;
    this.finish();
  }

  /** All but throws ends here: drags, taps, and presses that only rested. */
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
    const { property_Change_Relation_ControlPoint1, property_Change_Relation_ControlPoint2 } = TRMainNameEnum;
    const kind =
      controlPoint === 1 ? property_Change_Relation_ControlPoint1 : property_Change_Relation_ControlPoint2;
    edit(this.map, kind, (step) => {
      if (this.#isAuto) relationship.setCPP(controlPoint, null);
      relationship.setCPAutomatic(controlPoint, this.#isAuto);
      step.addProperty(relationship, {
        propertyName: kind,
        propertyType: TRPropertyTypeEnum.complex,
        oldIsAuto: this.#before.isAuto,
        oldValue: this.#before.offset,
        isAuto: this.#isAuto,
        value: this.#offset,
      });
    });
  }
}
