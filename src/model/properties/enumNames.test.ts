import { expect, test } from 'vitest';
import { TRMainNameEnum, TRPropertyNameEnum } from './edits.ts';
import { toEnumString } from './enumNames.ts';
import { ESpecialFlag } from './enums.ts';
import { EAnimationEffect } from './foreignEnums.ts';

test('numbers have the names of their members', () => {
  expect([
    toEnumString(14, EAnimationEffect),
    toEnumString(TRMainNameEnum.method_Delete_Topic, TRMainNameEnum),
    toEnumString(1005, TRMainNameEnum),
    toEnumString(1005, TRPropertyNameEnum),
    toEnumString(0, ESpecialFlag),
    toEnumString(3, ESpecialFlag),
  ]).toEqual([
    'solidAnimationEffect',
    'method_Delete_Topic',
    'property_Change_Topic_shape',
    'property_Change_Topic_Shape',
    'none',
    'floatingAsCentral',
  ]);
  expect(() => toEnumString(13, EAnimationEffect)).toThrow('13');
  expect(() => toEnumString(2, ESpecialFlag)).toThrow('2');
});
