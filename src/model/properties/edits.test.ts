/*
 * Pins the numbers in the table of edits, through the functions that look a kind up there. Chosen
 * kinds are checked against fixed results, then every method is inverted to show that the pairs
 * agree. The last test joins this table to the field tables, so a row with an unlisted number
 * fails here.
 */
import { expect, test } from 'vitest';
import { ItemType, MethodType } from './editEnums.ts';
import {
  actionWord,
  animationNameOf,
  deletionKindOf,
  EditKind,
  invertKind,
  MethodId,
  methodTypeOf,
  toMethodId,
} from './edits.ts';
import * as tables from './fields.ts';

test('the number of an edit tells what it does and how it is taken back', () => {
  expect([228, 227, 223, 1002, 7].map(methodTypeOf)).toEqual([0, 1, 2, 0, 0]);
  // 104 and 185 lead to 124 and 186, which name themselves; 9999 is not in the table and comes
  // back as it is.
  expect([101, 121, 104, 124, 185, 186, 195, 1009, 9999].map(invertKind)).toEqual([
    121, 101, 124, 124, 186, 186, 196, 1009, 9999,
  ]);
  expect([183, 182, 229, 6010, 1902, 9999].map(actionWord)).toEqual([
    'cut',
    'deleted',
    'icons--',
    'pattern',
    undefined,
    undefined,
  ]);
  expect([191, 193, 1009, 9999].map((kind) => animationNameOf(kind, 'edit'))).toEqual([
    'glide',
    'fadeMovedTopics',
    'blend',
    'atOnce',
  ]);
  expect([animationNameOf(191, 'undo'), animationNameOf(1009, 'sync')]).toEqual([
    'fadeMovedBranches',
    'atOnce',
  ]);
});

test('what is inverted twice is the same, and creating is taken back by deleting', () => {
  const oneWay: number[] = [EditKind.method_Create_MultiTopics, EditKind.method_Create_CutPaste];
  const formats: number[] = [281, 282, 283, 284];
  for (const kind of Object.values(MethodId)) {
    const back = invertKind(kind);
    if (back === kind) continue;
    if (!oneWay.includes(kind)) expect(invertKind(back)).toBe(kind);
    const type = methodTypeOf(kind);
    // 281 to 284 are all of type create, so their pairs keep the type as switches do.
    const isSwitch = type === MethodType.switch || formats.includes(kind);
    expect(methodTypeOf(back) === type).toBe(isSwitch);
  }
});

test('what has no method or cannot be deleted is refused', () => {
  expect(toMethodId(294)).toBe(294);
  expect(() => toMethodId(1001)).toThrow('Method is Property');
  expect(deletionKindOf(ItemType.boundary)).toBe(143);
  expect(() => deletionKindOf(ItemType.map)).toThrow("don't delete map");
});

test('every recorded field has a kind of edit', () => {
  // `EditKind` lacks 9999, which rows without an edit of their own carry.
  const kinds = new Set<number>([...Object.values(EditKind), 9999]);
  const ids = Object.values(tables).flatMap((table) => Object.values(table).map((field) => field.id));
  expect(ids.filter((id) => !kinds.has(id))).toEqual([]);
});
