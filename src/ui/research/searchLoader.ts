/*
 * Loads the search panel on demand and passes calls on to it. Calls made during loading wait for
 * the panel and then run in order, while pages without `research_menu` drop them.
 */
import { find } from '../dom.ts';
import type { Ui } from '../hooks.ts';
import type { SearchPanel, SearchParts } from './searchPanel.ts';

/** The search for pictures loads on pages that have its elements. The editor's own page has none. */
export class SearchLoader implements Readonly<Ui['ReSearch']> {
  #panel: SearchPanel | undefined;
  #coming: Promise<SearchPanel> | undefined;

  constructor(private readonly parts: SearchParts) {}

  init(): void {
    if (!find('research_menu')) return;
    this.#coming = import('./searchPanel.ts').then(({ SearchPanel }) => {
      this.#panel = new SearchPanel(this.parts);
      this.#panel.init();
      return this.#panel;
    });
    this.#coming.catch(console.error);
  }

  show(willShow: boolean): void {
    this.#use((panel) => panel.show(willShow));
  }

  onResize(): void {
    this.#use((panel) => panel.onResize());
  }

  onIdeaChanged(text?: string): void {
    this.#use((panel) => panel.onIdeaChanged(text));
  }

  /**
   * The empty handler keeps waiting calls from raising unhandled rejections, since `init` already
   * logs a failed load.
   */
  #use(work: (panel: SearchPanel) => void): void {
    if (this.#panel) work(this.#panel);
    else this.#coming?.then(work, () => {});
  }
}
