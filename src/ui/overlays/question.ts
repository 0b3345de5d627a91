import { make } from '../dom.ts';
import { closeLayer, copyDialog, openLayer } from './modalLayer.ts';

/** Asks a question with the answers Yes and No; Escape means No. */
export function askYesOrNo(question: string): Promise<boolean> {
  const layer = openLayer('questionFrame', 'm-extract-frame', copyDialog('questionDialog'));
  layer.querySelector('.m-modal')?.prepend(make('h2', '', question));
  layer.ariaLabel = question;
  const no = layer.querySelector<HTMLElement>('[name=no]');
  no?.focus();
  return new Promise((resolve) => {
    const answer = (isYes: boolean) => {
      closeLayer(layer);
      resolve(isYes);
    };
    layer.addEventListener('cancel', () => answer(false));
    no?.addEventListener('click', () => answer(false));
    layer.querySelector('[name=yes]')?.addEventListener('click', () => answer(true));
  });
}
