import { expect, test } from 'vitest';
import { isKeyAmong } from './keySteps.ts';

test.each([
  ['1', 'Digit1', 'kb_any_number'],
  ['1', 'Numpad1', 'kb_any_specials2'],
  ['.', 'NumpadDecimal', 'kb_any_specials2'],
  ['/', 'NumpadDivide', 'kb_any_specials1'],
  ['+', 'NumpadAdd', 'kb_any_specials1'],
  ['/', 'Slash', 'kb_any_specials1'],
])('%s by the key %s does the step %s alone', (key, code, name) => {
  const event = Object.assign(new Event('keydown'), { key, code });
  const names = ['kb_any_letter', 'kb_any_number', 'kb_any_specials1', 'kb_any_specials2'];
  expect(names.filter((other) => isKeyAmong([other], event))).toEqual([name]);
});
