/**
 * For other programs that carry edits from one copy of a map to another by a store of their own. The store keeps the latest
 * change of each property, as a flat JSON text, and all other actions in their order. `UndoRedoStack.replay` applies both.
 */
import { GuidD } from '../foundation/guid.ts';
import { TRTypeEnum } from '../model/properties/editEnums.ts';
import { flag, guid, text, wholeNumber, withDefault } from '../model/records/members.ts';
import { schemaOf } from '../model/records/schema.ts';
import { isMethod, isProperty, type TRMain, type TRProperty } from './changeRecords.ts';
import { tryConvert } from './compositeValues.ts';
import { readStored } from './readStored.ts';

/** Removes all changes of properties from a record, including moves, and returns them. The other actions need their order. */
export function filterProps(record: TRMain): TRProperty[] {
  const taken: TRProperty[] = [];
  record.actions = record.actions.filter((action) => {
    const changes = isProperty(action) ? [action] : isMethod(action) && tryConvert(action);
    if (changes) taken.push(...changes);
    return !changes;
  });
  return taken;
}

/** A changed property, and who has changed it in which edit. */
export interface SCProp {
  userGuid?: GuidD | undefined;
  userName?: string | undefined;
  userColor?: string | undefined;
  mainName: number;
  dateCreated: number;
  itemGuid?: GuidD | undefined;
  itemType: number;
  guid?: GuidD | undefined;
  propertyName: number;
  propertyType: number;
  value?: string | undefined;
  isAuto: boolean;
  oldValue?: string | undefined;
  oldIsAuto: boolean;
}

const number = withDefault(wholeNumber, 0);
const isSet = withDefault(flag, false);

const schema = schemaOf<SCProp>('', {
  userGuid: guid,
  userName: text,
  userColor: text,
  mainName: number,
  dateCreated: number,
  itemGuid: guid,
  itemType: number,
  guid,
  propertyName: number,
  propertyType: number,
  value: text,
  isAuto: isSet,
  oldValue: text,
  oldIsAuto: isSet,
});

/** All members in their order, as a change that was read may lack some. */
const NOTHING = Object.fromEntries(schema.members.map(([name]) => [name, null]));

export const SCProp = {
  fromTR(edit: TRMain, action: TRProperty): SCProp {
    const change = action.value;
    return {
      userGuid: edit.userGuid,
      userName: edit.userName,
      userColor: edit.userColor,
      mainName: edit.mainName ?? 0,
      dateCreated: edit.dateCreated,
      itemGuid: action.itemGuid,
      itemType: action.itemType ?? 0,
      guid: action.guid,
      propertyName: change?.propertyName ?? 0,
      propertyType: change?.propertyType ?? 0,
      value: change?.value,
      isAuto: change?.isAuto ?? false,
      oldValue: change?.oldValue,
      oldIsAuto: change?.oldIsAuto ?? false,
    };
  },

  /** Absent members are written as null. */
  toJSON: (change: SCProp): string =>
    JSON.stringify({ ...NOTHING, ...change }, (_name, value) => value ?? null),

  /** Returns null for a text that is no change. */
  fromJSON: (json: string): SCProp | null => readStored(schema, json) ?? null,

  /** The edit without the change. */
  toTRM: ({ userGuid, userName, userColor, mainName, dateCreated }: SCProp): TRMain => ({
    guid: GuidD.create(),
    trType: TRTypeEnum.trMain,
    userGuid,
    userName,
    userColor,
    dateCreated,
    gluedBackward: false,
    gluedForward: false,
    mainName,
    actions: [],
  }),

  /** The change without the edit. */
  toTRP: ({ guid, itemGuid, itemType, ...change }: SCProp): TRProperty => ({
    guid,
    trType: TRTypeEnum.trProperty,
    itemGuid,
    itemType,
    value: {
      guid: GuidD.create(),
      trType: TRTypeEnum.trPropertyValue,
      propertyName: change.propertyName,
      propertyType: change.propertyType,
      oldIsAuto: change.oldIsAuto,
      isAuto: change.isAuto,
      oldValue: change.oldValue,
      value: change.value,
    },
  }),

  /** The edit with the change, for `UndoRedoStack.replay`. */
  toTR: (change: SCProp): TRMain => ({ ...SCProp.toTRM(change), actions: [SCProp.toTRP(change)] }),
};
