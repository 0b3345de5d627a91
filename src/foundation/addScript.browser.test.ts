import { expect, it } from 'vitest';
import { addScript } from './addScript.ts';

it('resolves when the script has run, and says when it cannot', async () => {
  await addScript('data:text/javascript,document.title="loaded"');
  expect(document.title).toBe('loaded');
  await expect(addScript('/no/such/script.js', 0)).rejects.toThrow('takes too long');
  await expect(addScript('data:nonsense')).rejects.toThrow('cannot be loaded');
});
