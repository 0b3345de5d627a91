/*
 * Checks that a stored Base64 value reaches the page as readable text, and that absent data
 * becomes an empty text.
 */
import { expect, it } from 'vitest';
import { CustomPropertySummary } from './simpleCP.ts';
import { idOf } from './testing/fullMap.ts';

it('shows the page the value of a custom property', () => {
  const property = { guid: idOf('P'), name: 'Price', type: 6 };
  // The euro sign takes three bytes, so this also needs decoding as UTF-8.
  expect(CustomPropertySummary.from({ ...property, data: 'MTIg4oKs' })).toEqual({
    ...property,
    data: '12 €',
  });
  expect(CustomPropertySummary.from(property).data).toBe('');
});
