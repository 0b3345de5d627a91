/**
 * Two changes that are one text each in records of other programs: a topic's parent with the topic's type there ("guid;2"), and
 * a topic's place with what moves along ("10,20;0"). This turns moves into such properties, for programs that keep only the
 * latest value of each.
 */
import { readWhole } from '../foundation/geometry/coordinates.ts';
import { Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { type EditKind, MethodId, PropertyId } from '../model/properties/edits.ts';
import { ValueType } from '../model/properties/fieldKinds.ts';
import { MoveType } from '../model/properties/viewEnums.ts';
import { type MethodAction, newProperty, type PropertyAction } from './changeRecords.ts';

export const joinIdAndType = (id: Guid | string = '', type: number | string = ''): string => `${id};${type}`;

export const joinPositionAndMoveType = (pos: Point | string = '', moveType: number | string = ''): string =>
  `${pos};${moveType}`;

export function splitIdAndType(text = ''): [id: Guid, type: number] {
  const [id = '', type = ''] = text.split(';');
  return [Guid.from(id), readWhole(type)];
}

export function splitPositionAndMoveType(text = ''): [pos: Point | undefined, moveType: number] {
  const [pos, moveType = ''] = text.split(';');
  return [Point.parseOptional(pos), readWhole(moveType)];
}

const PARENT = PropertyId.property_Change_Topic_Parent;
const POSITION = PropertyId.property_Change_Topic_Position;

/** The properties that a re-parent, a detach or a move changes; undefined for other methods. */
export function tryConvert(method: MethodAction): PropertyAction[] | undefined {
  const change = (kind: EditKind, oldValue: string, value: string): PropertyAction => ({
    ...newProperty(
      { id: method.itemGuid ?? Guid.empty, itemType: method.itemType ?? 0 },
      {
        kind,
        propertyType: ValueType.complex,
        oldValue,
        oldIsAuto: false,
        value,
        isAuto: false,
      },
    ),
    guid: Guid.create(),
  });
  /** Takes the place of the method, with its identifier. */
  const mainChange = (...values: Parameters<typeof change>) => ({ ...change(...values), guid: method.guid });

  const [idType, posType] = [joinIdAndType, joinPositionAndMoveType];
  switch (method.kind) {
    case MethodId.method_Switch_Topic_Parent:
    case MethodId.method_SwitchBack_Topic_Parent: {
      const [oldParent, oldType, oldPosition, position, type, parent] = method.values;
      const moveType = MoveType.branchWithCallouts;
      return [
        mainChange(PARENT, idType(oldParent, oldType), idType(parent, type)),
        change(POSITION, posType(oldPosition, moveType), posType(position, moveType)),
      ];
    }
    case MethodId.method_Switch_Topic_Detach:
    case MethodId.method_SwitchBack_Topic_Reattach: {
      const [oldParent, oldType, type, parent] = method.values;
      return [mainChange(PARENT, idType(oldParent, oldType), idType(parent, type))];
    }
    case MethodId.method_Switch_Topic_Position:
    case MethodId.method_SwitchBack_Topic_Position: {
      const [oldPosition, moveType, position] = method.values;
      return [mainChange(POSITION, posType(oldPosition, moveType), posType(position, moveType))];
    }
    default:
      return undefined;
  }
}
