import { expect, test, vi } from 'vitest';
import { byId } from './dom.ts';
import { openPage } from './testing/openPage.ts';

test('a host that shows progress itself hears of what the page begins, since the core tells it of the end', async () => {
  const { frontEnd, core } = openPage();
  const starting = vi.spyOn(frontEnd, 'onProgressStarting').mockReturnValue();
  const transfer = new DataTransfer();
  transfer.items.add(new File(['Plan'], 'Plan.txt'));
  const chooser = byId('emOpenFile') as HTMLInputElement;
  chooser.files = transfer.files;
  chooser.dispatchEvent(new Event('change'));
  await expect.poll(() => core.calls.at(-1)).toBe('coreImport txt key Plan Plan');
  expect(starting).toHaveBeenCalledExactlyOnceWith('loading', true);
  expect(document.getElementById('overlay-loaderFrame')).toBeNull();
});
