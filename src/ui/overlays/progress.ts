import { revealPage } from '../../foundation/browser/outerWindow.ts';
import { make } from '../dom.ts';
import type { ProgressKind } from '../hooks.ts';
import { closeLayer, makeLayer } from './modalLayer.ts';
import { sendEarlyKeys } from './sendEarlyKeys.ts';

const MESSAGES: Readonly<Record<ProgressKind, string>> = {
  creating: 'Creating Map ...',
  saving: 'Saving Map ...',
  loading: 'Loading Map ...',
  preparing: 'Preparing Editor ...',
  closing: 'Closing Map ...',
  enriching: 'Enriching ...',
  lookup: 'Looking Up ...',
  explore: 'Exploring ...',
  // No message, so that the map can be seen while new topics move to their places. Hosts may show one.
  layouting: '',
  export: 'Exporting ...',
  collaboration: 'Initializing Collaboration ...',
  loading3D: 'Loading 3D ...',
  uploading: 'Uploading Image ...',
  downloading: 'Downloading Image ...',
  pasting: 'Pasting ...',
};

const DOTS = 5;

/** The id of the message that `editor.html` shows while the scripts are loading. */
const BEGINNING = 'beginning';

// A host's page may define a colour for the dots.
const host = globalThis as { resource_properties?: { loader_color?: string } };

/** Shows progress messages, one at a time: the last one that began. */
export class Progress {
  #layer: HTMLDialogElement | null = null;

  get isShown(): boolean {
    return this.#layer !== null;
  }

  begin(kind: ProgressKind): void {
    const text = MESSAGES[kind];
    // A host may bring a core with kinds of its own.
    if (text) this.show(text, kind === 'saving');
  }

  /** For hosts. Covers the page, whatever element is passed. With `hideFrame`, only text and dots show; the page stays usable. */
  attachTo(_: unknown, text: string, hideFrame = false): void {
    this.show(text, false, hideFrame);
  }

  /** With `letsType`, the user can go on typing on the page. Otherwise the message keeps all keys from it. */
  show(text: string, letsType = false, hideFrame = false): void {
    const follows = this.#layer !== null || document.getElementById(BEGINNING) !== null;
    this.close();
    const message = make('div', 'loader_msg', text);
    message.role = 'status';
    const dots = make('div', 'loader_box', ...Array.from({ length: DOTS }, () => make('i', 'loader_ms')));
    dots.style.setProperty('--dots', host.resource_properties?.loader_color ?? '');
    this.#layer = makeLayer('loaderFrame', 'm-loader-frame', make('div', 'loader_wrapper', message, dots));
    this.#layer.classList.toggle('follows', follows);
    this.#layer.classList.toggle('bare', hideFrame);
    if (letsType || hideFrame) this.#layer.open = true;
    else this.#layer.showModal();
  }

  /** For hosts that have more to tell while the same work goes on. */
  changeMessage(text: string): void {
    this.#layer?.querySelector('.loader_msg')?.replaceChildren(text);
  }

  /** For hosts: removes the dots, and keeps the text. */
  clearLoader(): void {
    this.#layer?.querySelector('.loader_box')?.remove();
  }

  /** Whatever kind ends, the message goes. */
  close(): void {
    if (this.#layer) closeLayer(this.#layer);
    this.#layer = null;
    document.getElementById(BEGINNING)?.remove();
    // Another message may follow at once.
    queueMicrotask(() => {
      if (this.#layer) return;
      revealPage();
      sendEarlyKeys();
    });
  }
}
