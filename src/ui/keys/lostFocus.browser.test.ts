import { expect, test } from 'vitest';
import { keepFocusOfWindow } from './lostFocus.ts';

test('a window that comes back without a focused control returns the focus to the one that had it', () => {
  const field = document.createElement('textarea');
  document.body.append(field);
  keepFocusOfWindow();
  field.focus();
  window.dispatchEvent(new Event('blur'));
  // As in Firefox after F6 in the address bar.
  const root = document.documentElement;
  root.tabIndex = -1;
  root.focus();
  expect(document.activeElement).toBe(root);
  window.dispatchEvent(new Event('focus'));
  expect(document.activeElement).toBe(field);
});
