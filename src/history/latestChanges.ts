/**
 * Edits for a store that carries them from one copy of a map to another. The store keeps the latest change of each property, as a
 * flat JSON text, and all other actions in their order. `UndoRedoStack.replay` applies both.
 */
import { Guid } from '../foundation/guid.ts';
import { RecordType } from '../model/properties/editEnums.ts';
import { flag, guid, text, wholeNumber, withDefault } from '../model/records/members.ts';
import { readStored, schemaOf } from '../model/records/schema.ts';
import { type EditRecord, isMethod, isProperty, type PropertyAction } from './changeRecords.ts';
import { tryConvert } from './compositeValues.ts';

/** Removes all changes of properties from a record, including moves, and returns them. The other actions need their order. */
export function singleChangesOf(record: EditRecord): PropertyAction[] {
  const taken: PropertyAction[] = [];
  record.actions = record.actions.filter((action) => {
    const changes = isProperty(action) ? [action] : isMethod(action) && tryConvert(action);
    if (changes) taken.push(...changes);
    return !changes;
  });
  return taken;
}

/** A changed property, and who has changed it in which edit. */
export interface SingleChange {
  userGuid?: Guid | undefined;
  userName?: string | undefined;
  userColor?: string | undefined;
  mainName: number;
  dateCreated: number;
  itemGuid?: Guid | undefined;
  itemType: number;
  guid?: Guid | undefined;
  propertyName: number;
  propertyType: number;
  value?: string | undefined;
  isAuto: boolean;
  oldValue?: string | undefined;
  oldIsAuto: boolean;
}

const number = withDefault(wholeNumber, 0);
const isSet = withDefault(flag, false);

const schema = schemaOf<SingleChange>('', {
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

export const SingleChange = {
  fromAction(edit: EditRecord, action: PropertyAction): SingleChange {
    const change = action.value;
    return {
      userGuid: edit.userGuid,
      userName: edit.userName,
      userColor: edit.userColor,
      mainName: edit.kind ?? 0,
      dateCreated: edit.dateCreated,
      itemGuid: action.itemGuid,
      itemType: action.itemType ?? 0,
      guid: action.guid,
      propertyName: change?.kind ?? 0,
      propertyType: change?.propertyType ?? 0,
      value: change?.value,
      isAuto: change?.isAuto ?? false,
      oldValue: change?.oldValue,
      oldIsAuto: change?.oldIsAuto ?? false,
    };
  },

  /** Absent members are written as null. */
  toJSON: (change: SingleChange): string =>
    JSON.stringify({ ...NOTHING, ...change }, (_name, value) => value ?? null),

  /** Returns null for a text that is no change. */
  fromJSON: (json: string): SingleChange | null => readStored(schema, json) ?? null,

  /** The edit without the change. */
  toTRM: ({ userGuid, userName, userColor, mainName, dateCreated }: SingleChange): EditRecord => ({
    guid: Guid.create(),
    trType: RecordType.trMain,
    userGuid,
    userName,
    userColor,
    dateCreated,
    gluedBackward: false,
    gluedForward: false,
    kind: mainName,
    actions: [],
  }),

  /** The change without the edit. */
  toTRP: ({ guid, itemGuid, itemType, ...change }: SingleChange): PropertyAction => ({
    guid,
    trType: RecordType.trProperty,
    itemGuid,
    itemType,
    value: {
      guid: Guid.create(),
      trType: RecordType.trPropertyValue,
      kind: change.propertyName,
      propertyType: change.propertyType,
      oldIsAuto: change.oldIsAuto,
      isAuto: change.isAuto,
      oldValue: change.oldValue,
      value: change.value,
    },
  }),

  /** The edit with the change, for `UndoRedoStack.replay`. */
  toTR: (change: SingleChange): EditRecord => ({
    ...SingleChange.toTRM(change),
    actions: [SingleChange.toTRP(change)],
  }),
};
