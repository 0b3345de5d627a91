import { closeLayer, copyDialog, openLayer } from './modalLayer.ts';

/** What the dialog offers. Each key is the id of a part of the dialog. */
interface ShareLinks {
  /** The address of the map itself, where everybody writes. */
  readonly link_to_map?: string;
  /** The address of the page that shows the map as it was when it was shared. */
  readonly link_to_copy: string;
  /** Saves this page, which is such a copy and has been changed. */
  readonly changed_copy?: () => void;
}

/** Names by which a machine can only be reached from itself. */
const THIS_MACHINE = /^(localhost|127\..*|\[::1\])$/;

async function copy(field: HTMLInputElement): Promise<void> {
  field.select();
  try {
    await navigator.clipboard.writeText(field.value);
  } catch {
    // Where the page may not write to the clipboard, the browser can still copy the selected text.
    document.execCommand('copy');
  }
}

function fillLink(part: Element, address: string): void {
  const [field, button, open] = [
    part.querySelector('input'),
    part.querySelector('button'),
    part.querySelector('a'),
  ];
  if (field) field.value = address;
  // A link for the user to click: browsers block windows that a script opens so long after a click. Hosts may know the parameter; the
  // copy itself ignores it.
  if (open) open.href = `${address}?openSocialDialog=1`;
  button?.addEventListener('click', async () => {
    if (field) await copy(field);
    button.textContent = 'Copied';
  });
}

export function showShared(shared: ShareLinks): void {
  const dialog = copyDialog('shareDialog');
  for (const part of dialog.querySelectorAll('section')) {
    const content = shared[part.id as keyof ShareLinks];
    if (!content) part.remove();
    else if (typeof content === 'string') fillLink(part, content);
    else part.querySelector('button')?.addEventListener('click', content);
  }
  const { hostname, pathname } = new URL(shared.link_to_copy);
  if (!THIS_MACHINE.test(hostname)) dialog.querySelector('#only_here')?.remove();
  // This page may be the published copy itself, which need not be opened again.
  if (pathname === location.pathname) dialog.querySelector('a')?.remove();
  const layer = openLayer('shareFrame', 'm-extract-frame', dialog);
  const close = () => closeLayer(layer);
  layer.querySelector('input')?.select();
  layer.querySelector('[name=close]')?.addEventListener('click', close);
  layer.addEventListener('cancel', close);
}
