import { byId, make } from '../dom.ts';
import { keepForLater } from './sendEarlyKeys.ts';

const OF_KEYS = ['keydown', 'keyup', 'beforeinput', 'cut', 'copy', 'paste'] as const;

/** The topmost layer. */
export const openedLayer = (): Element | undefined => [...document.querySelectorAll('dialog:modal')].at(-1);

/** Keeps keys from the map and the page while a layer is open, whatever has the focus. Call it before adding other listeners. */
export function letLayersKeepKeys(): void {
  for (const type of OF_KEYS) window.addEventListener(type, keepKeys, true);
}

function keepKeys(event: Event): void {
  const layer = openedLayer();
  if (!layer) return;
  if (layer.matches('.m-loader-frame')) keepForLater(event);
  const isInside = event.target instanceof Node && layer.contains(event.target);
  if (!isInside) event.stopImmediatePropagation();
  const key = event instanceof KeyboardEvent ? event.key : '';
  // Tab leads back to the layer's buttons when the focus has left them. Where there are none, it would leave the layer.
  const isBrowsers = key === 'Tab' ? layer.querySelector('button, input') : isInside || key === 'Escape';
  if (!isBrowsers) event.preventDefault();
}

/** Creates a layer without showing it. */
export function makeLayer(name: string, className: string, ...content: Node[]): HTMLDialogElement {
  const layer = make('dialog', className, ...content);
  layer.id = `overlay-${name}`;
  layer.ariaLabel = layer.querySelector('h2')?.textContent ?? 'Message';
  // Each layer decides itself what Escape means.
  layer.addEventListener('cancel', (event) => event.preventDefault());
  // Browsers close a dialog all the same when Escape is pressed again.
  layer.addEventListener('close', () => {
    if (layer.isConnected) layer.showModal();
  });
  byId('controls').append(layer);
  return layer;
}

/** Covers the page with a layer that takes every press and key until it is closed. */
export function openLayer(name: string, className: string, ...content: Node[]): HTMLDialogElement {
  const layer = makeLayer(name, className, ...content);
  layer.showModal();
  return layer;
}

export function closeLayer(layer: HTMLDialogElement): void {
  // Closing returns the focus to the element that had it before, but not while a text in the layer is selected.
  const selection = document.getSelection();
  if (selection?.anchorNode && layer.contains(selection.anchorNode)) selection.removeAllRanges();
  layer.close();
  layer.remove();
}

/** A copy of one of the page's dialogs. */
export function copyDialog(template: string): DocumentFragment {
  const source = byId(template);
  if (!(source instanceof HTMLTemplateElement)) throw new Error(`"${template}" is no dialog`);
  return document.importNode(source.content, true);
}
