import { expect, test, vi } from 'vitest';
import type { LaunchEditor } from '../importExport/photoEditing.ts';
import { PhotoEditor } from './photoEditor.ts';

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

test("a host's photo editor finds its picture in the page, and the user is told of a problem after it has closed", async () => {
  document.body.innerHTML = '<div id="myStuff"></div>';
  const pictures = () => [...document.querySelectorAll('img')].map(({ naturalWidth }) => naturalWidth);
  const [log, tell] = [vi.fn(), vi.fn()];
  const errors = { errorIsAlert: true };
  const answers: unknown[] = [];
  /** A host's photo editor, which closes right after it has passed on the address of the edited picture. */
  const launchEditor: LaunchEditor = (id, source, onSaver, _onError, onClose) => {
    log(document.getElementById(id)?.getAttribute('src') === source, pictures(), errors.errorIsAlert);
    answers.push(onSaver(id, 'host:edited'));
    onClose();
    return false;
  };
  const [block, unblock] = [vi.fn(), vi.fn()];
  const edited = new Blob();
  const services = {
    Aviary: { launchEditor },
    // Only the host can read this address.
    downloadBlob: (address: string, onEnd: (blob?: Blob) => void) =>
      onEnd(address === 'host:edited' ? edited : undefined),
  };
  const editor = new PhotoEditor({ services, errors, tell, block, unblock });
  const save = vi.fn(async () => ({ closes: false, problem: 'Too large.' }));
  await editor.open(PIXEL, save);
  expect(log).toHaveBeenCalledWith(true, [1], false);
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith(['Too large.']));
  expect(save).toHaveBeenCalledWith(edited);
  expect([pictures(), errors.errorIsAlert, unblock.mock.calls.length]).toEqual([[], true, 1]);
  await editor.open(PIXEL, save, false);
  // The first answer tells the photo editor to close, the second to stay open.
  expect(answers).toEqual([true, false]);
});
