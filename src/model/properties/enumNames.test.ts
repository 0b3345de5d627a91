/*
 * Checks how numbers are turned back into member names, both for plain enumerations, where the
 * first match wins, and for combined bits.
 */
import { expect, test } from 'vitest';
import { EditKind, PropertyId } from './edits.ts';
import { toEnumString } from './enumNames.ts';
import { SpecialFlag } from './enums.ts';
import { EAnimationEffect } from './foreignEnums.ts';

test('numbers have the names of their members', () => {
  expect([
    toEnumString(14, EAnimationEffect),
    toEnumString(EditKind.method_Delete_Topic, EditKind),
    toEnumString(1005, EditKind),
    toEnumString(1005, PropertyId),
    toEnumString(0, SpecialFlag),
    toEnumString(3, SpecialFlag),
  ]).toEqual([
    'solidAnimationEffect',
    'method_Delete_Topic',
    'property_Change_Topic_shape',
    'property_Change_Topic_Shape',
    'none',
    'floatingAsCentral',
  ]);
  expect(() => toEnumString(13, EAnimationEffect)).toThrow('13');
  // The 3 above shares bit 1 with a member; 2 shares none, so no name is left.
  expect(() => toEnumString(2, SpecialFlag)).toThrow('2');
});
