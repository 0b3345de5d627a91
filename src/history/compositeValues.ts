/**
 * Two changes that travel as one text each: a topic's parent with the topic's type under it ("guid;2"), and a
 * topic's place with what moves along ("10,20;0"). Structural edits can be told in these properties, so that people
 * who share a map keep the latest of each.
 */
import { readWhole } from '../foundation/coordinates.ts';
import { GuidD } from '../foundation/guid.ts';
import { Point } from '../foundation/point.ts';
import { TRMethodAliasEnum, TRPropertyNameEnum } from '../model/properties/edits.ts';
import { TRPropertyTypeEnum } from '../model/properties/fieldKinds.ts';
import { newProperty, type TRMethod, type TRProperty } from './changeRecords.ts';

const WHOLE_SUBTREE = 0;

const merge = (first = '', second: number | string = '') => `${first};${second}`;

export function split_Complex_id_type(text = ''): { id: GuidD; type: number } {
  const [id = '', type = ''] = text.split(';');
  return { id: GuidD.from(id), type: readWhole(type) };
}

export function readMove(text = ''): { position: Point | undefined; moveType: number } {
  const [position, moveType = ''] = text.split(';');
  return { position: Point.parseN(position), moveType: readWhole(moveType) };
}

const PARENT = TRPropertyNameEnum.property_Change_Topic_Parent;
const POSITION = TRPropertyNameEnum.property_Change_Topic_Position;

/** The properties that a re-parent, a detach or a move changes; nothing for other methods. */
export function tryConvert(method: TRMethod): TRProperty[] | undefined {
  const change = (propertyName: number, oldValue: string, value: string): TRProperty =>
    newProperty(
      { guID: method.itemGuid ?? GuidD.empty, itemType: method.itemType ?? 0 },
      {
        propertyName,
        propertyType: TRPropertyTypeEnum.complex,
        oldValue,
        oldIsAuto: false,
        value,
        isAuto: false,
      },
    );
  /** Stands for the method, under its identifier. */
  const mainChange = (...values: Parameters<typeof change>) => ({ ...change(...values), guid: method.guid });

  switch (method.alias) {
    case TRMethodAliasEnum.method_Switch_Topic_Parent:
    case TRMethodAliasEnum.method_SwitchBack_Topic_Parent: {
      const [oldParent, oldType, oldPosition, position, type, parent] = method.values;
      return [
        mainChange(PARENT, merge(oldParent, oldType), merge(parent, type)),
        change(POSITION, merge(oldPosition, WHOLE_SUBTREE), merge(position, WHOLE_SUBTREE)),
      ];
    }
    case TRMethodAliasEnum.method_Switch_Topic_Detach:
    case TRMethodAliasEnum.method_SwitchBack_Topic_Reattach: {
      const [oldParent, oldType, type, parent] = method.values;
      return [mainChange(PARENT, merge(oldParent, oldType), merge(parent, type))];
    }
    case TRMethodAliasEnum.method_Switch_Topic_Position:
    case TRMethodAliasEnum.method_SwitchBack_Topic_Position: {
      const [oldPosition, moveType, position] = method.values;
      return [mainChange(POSITION, merge(oldPosition, moveType), merge(position, moveType))];
    }
    default:
      return undefined;
  }
}
