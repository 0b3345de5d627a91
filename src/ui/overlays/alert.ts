import { make } from '../dom.ts';
import { closeLayer, copyDialog, openLayer } from './modalLayer.ts';

type AlertKind = 'danger' | 'warning';

const HEADINGS: Readonly<Record<AlertKind, string>> = { danger: 'Error! ', warning: 'Warning! ' };

/**
 * Shows a message over the page, and returns its element. The user can close it by its cross, Escape or a press beside it, unless
 * it is an error that ends the work on the map.
 */
export function showAlert(
  kind: AlertKind,
  paragraphs: readonly string[],
  mayClose = kind === 'warning',
): HTMLElement {
  const dialog = copyDialog('constraintDialog');
  const row = make('div', `alert alert-${kind}`, make('b', '', HEADINGS[kind]));
  row.role = 'alert';
  row.append(...paragraphs.map((paragraph) => make('p', '', paragraph)));
  dialog.querySelector('#errorWell')?.append(row);
  const layer = openLayer('constraintFrame', 'm-extract-frame', dialog);
  if (!mayClose) return row;

  const close = () => closeLayer(layer);
  const cross = make('button', 'close', '×');
  cross.ariaLabel = 'Close';
  cross.addEventListener('click', close);
  row.prepend(cross);
  layer.addEventListener('cancel', close);
  layer.addEventListener('click', (event) => {
    if (event.target === layer) close();
  });
  cross.focus();
  return row;
}
