/** Inverts change records: applying the inverse of an edit undoes it. */
import { MethodType } from '../model/properties/editEnums.ts';
import { EditKind, invertKind, invertMethodType, PropertyId } from '../model/properties/edits.ts';
import {
  type EditAction,
  type EditRecord,
  getCopy,
  isMethod,
  isProperty,
  type MethodAction,
  swap,
} from './changeRecords.ts';

/** The record itself stays as it is. */
export function inverseOf(record: EditRecord): EditRecord {
  const kind = record.kind === undefined ? undefined : invertKind(record.kind);
  return {
    ...record,
    kind,
    gluedBackward: record.gluedForward,
    gluedForward: record.gluedBackward,
    actions: inSpecialOrder(kind, record.actions.map(invertAction).reverse()),
  };
}

function invertAction(action: EditAction): EditAction {
  if (isMethod(action)) return invertMethod(action);
  const inverse = getCopy(action);
  if (isProperty(inverse) && inverse.value) swap(inverse.value);
  return inverse;
}

function invertMethod(method: MethodAction): MethodAction {
  const methodType = invertMethodType(method.methodType ?? MethodType.create);
  // The values of an exchange mirror each other: reading them backwards exchanges before and after.
  const isExchange = methodType === MethodType.switch;
  const { values, exactValues } = method;
  return {
    ...method,
    kind: method.kind === undefined ? undefined : invertKind(method.kind),
    methodType,
    values: isExchange ? values.toReversed() : [...values],
    exactValues: isExchange ? exactValues?.toReversed() : exactValues,
  };
}

interface SpecialOrder {
  property: number;
  goes: 'first' | 'last';
}

/** A created topic is deleted before its parent is folded again. */
const foldLast: SpecialOrder = {
  property: PropertyId.property_Change_Topic_IsCollapsed,
  goes: 'last',
};

const SPECIAL_ORDERS: Readonly<Record<number, SpecialOrder>> = {
  // Automatic colours follow the style, so those that the rainbow had set go back first.
  [EditKind.property_Change_Map_mapStyles]: {
    property: PropertyId.property_Change_Topic_lineColor,
    goes: 'first',
  },
  [EditKind.method_Create_Topic]: foldLast,
  [EditKind.method_DeleteCreated_Topic]: foldLast,
};

function inSpecialOrder(kind: number | undefined, actions: EditAction[]): EditAction[] {
  const order = kind === undefined ? undefined : SPECIAL_ORDERS[kind];
  if (!order) return actions;
  const isMoved = (action: EditAction) => isProperty(action) && action.value?.kind === order.property;
  const moved = actions.filter(isMoved);
  const others = actions.filter((action) => !isMoved(action));
  return order.goes === 'first' ? [...moved, ...others] : [...others, ...moved];
}
