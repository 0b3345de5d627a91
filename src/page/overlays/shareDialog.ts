import { closeLayer, copyDialog, openLayer } from './layer.ts';

/** Browsers open no window of their own accord so long after a click: the user does it, by a link. */
export function showLink(address: string, isHere = false): void {
  const layer = openLayer('shareFrame', 'm-extract-frame', copyDialog('shareDialog'));
  const close = () => closeLayer(layer);
  const field = layer.querySelector('input');
  const open = layer.querySelector('a');
  const copy = layer.querySelector<HTMLButtonElement>('[name=copy]');
  if (!field || !open || !copy) return;

  field.value = address;
  field.select();
  open.href = `${address}?openSocialDialog=1`;
  open.hidden = isHere;
  layer.querySelector('[name=close]')?.addEventListener('click', close);
  layer.addEventListener('cancel', close);
  copy.addEventListener('click', async () => {
    field.select();
    try {
      await navigator.clipboard.writeText(address);
    } catch {
      // Where pages may not write there, the browser still copies what is selected.
      document.execCommand('copy');
    }
    copy.textContent = 'Copied';
  });
}
