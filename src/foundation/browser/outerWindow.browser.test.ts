import { expect, test } from 'vitest';
import { followOuterWindow } from './outerWindow.ts';

test('a page in a frame keeps clear of what only the window knows of, also when that is turned', () => {
  // Tests run in a frame, too.
  const { document: whole, visualViewport } = window.parent;
  const { style } = whole.documentElement;
  const inset = () => getComputedStyle(document.documentElement).getPropertyValue('--inset-left');
  style.setProperty('--inset-left', '40px');
  followOuterWindow();
  expect(inset()).toBe('40px');
  style.setProperty('--inset-left', '0px');
  visualViewport?.dispatchEvent(new Event('resize'));
  expect(inset()).toBe('0px');
  style.removeProperty('--inset-left');
});
