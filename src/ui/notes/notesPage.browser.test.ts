import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import './notesPage.ts';
import './richText.ts';

const call = (name: string, ...values: unknown[]) =>
  Reflect.get(globalThis, `orvella_notes_${name}`)(...values);

test('a host shows a note, gets what was written, and puts the editor away', async () => {
  document.body.innerHTML = '<textarea id="editor1"></textarea>';
  expect(call('getNotes')).toBe('');
  const [first, onReady] = [vi.fn(), vi.fn()];
  // The first editor is destroyed before it has loaded, so only the second one appears.
  call('create', first);
  call('destroy');
  call('create', onReady);
  await expect.poll(() => onReady).toHaveBeenCalledOnce();
  expect(first).not.toHaveBeenCalled();
  call('startNotes', '<html><body><p>One</p></body></html>');
  await userEvent.keyboard(' two{Enter}three');
  expect(call('getNotes')).toBe('<html><body><p>One two</p><p>three</p></body></html>');
  call('destroy');
  expect(document.querySelectorAll('.jodit-container')).toHaveLength(0);
  expect([call('getNotes'), (document.querySelector('#editor1') as HTMLTextAreaElement).value]).toEqual([
    '',
    '',
  ]);
});
