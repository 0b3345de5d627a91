/**
 * Searches for pictures by the text of the selected item, to be dragged onto the map. It needs elements that the editor's own
 * page lacks, but a host's page may have.
 */
import { isComposing } from '../../foundation/browser/composing.ts';
import type { FoundPhoto, FoundPhotos, ImageProvider } from '../../shell/pageServices/imageSearch.ts';
import { backend } from '../backend.ts';
import { find, make, onClick, show } from '../dom.ts';
import type { MapInputHooks } from '../hooks.ts';
import { panelSize } from './panelSize.ts';

const PAGE_SIZE = 80;
const FIRST_WORD = 'mind';
const THUMB = 75;
/** How near to its end the list loads the next page of results, in pixels. */
const NEAR_END = 4;
/** Height of the buttons above the list, and of the margin around it, in pixels. */
const BUTTONS = 80;
const MARGIN = 4;

/** The icon that opens the panel holds two pictures, one above the other. */
const ICON = { open: 'center -58px', closed: 'center 0px' };

export interface SearchParts {
  readonly hooks: MapInputHooks;
  /** "flickr" or "openclipart". */
  provider(name: string): ImageProvider | undefined;
  returnFocusToMap(): void;
}

const isEmpty = (word: string) => word === '' || word === ' ';

export class SearchPanel {
  #isShown = false;
  #field: HTMLInputElement | undefined;
  #page = 0;
  #pages = -1;
  readonly #found = new Map<string, FoundPhotos>();
  /** The key of the last request. Answers to earlier ones are cached, but not shown. */
  #asked = '';
  #isWaiting = false;

  constructor(private readonly parts: SearchParts) {}

  init(): void {
    const panel = find('research_menu');
    const list = find('research_content');
    if (!panel || !list) return;
    this.#field = this.#newField(FIRST_WORD);
    find('span_researchWord')?.append(this.#field);
    list.addEventListener('scroll', () => {
      if (list.scrollTop + list.clientHeight >= list.scrollHeight - NEAR_END) this.#fetchNext();
    });
    find('imageProviders')?.addEventListener('change', () => this.#search());
    onClick('btn_researchImage', () => this.#search());
    onClick('research', () => {
      this.show(!this.#isShown);
      this.onResize();
      this.#search();
    });
    const { hooks } = this.parts;
    panel.addEventListener('pointerenter', () => {
      hooks.onWheel = () => false;
    });
    panel.addEventListener('pointerleave', () => {
      hooks.onWheel = undefined;
    });
    // The map is blocked while the field has the focus, which must not change once a drag has begun.
    list.addEventListener('pointerdown', () => this.#field?.blur());
    for (const element of [list, find('research_menu_buttons')]) {
      element?.addEventListener('pointerdown', (event) => event.stopPropagation());
    }
  }

  show(willShow: boolean): void {
    this.#isShown = willShow;
    show('research_menu', willShow);
    const icon = find('research');
    if (icon) icon.style.backgroundPosition = willShow ? ICON.open : ICON.closed;
    if (willShow) return;
    this.parts.hooks.onWheel = undefined;
    this.parts.hooks.onKBEnter = undefined;
  }

  onResize(): void {
    const size = panelSize(innerWidth, innerHeight);
    if (!size) {
      this.show(false);
      return;
    }
    const { width, height } = size;
    const heights = {
      research_menu: height,
      research_content_div: height - BUTTONS,
      research_content: height - BUTTONS - MARGIN,
    };
    for (const [id, each] of Object.entries(heights)) {
      const element = find(id);
      if (element) element.style.height = `${each}px`;
    }
    const panel = find('research_menu');
    if (panel) panel.style.width = `${width}px`;
  }

  /** Call this when the selection or its text has changed. */
  onIdeaChanged(text = ''): void {
    if (!this.#field || isEmpty(text)) return;
    this.#field.value = text;
    this.#search();
  }

  #search(): void {
    if (!this.#isShown) return;
    this.#page = 0;
    this.#pages = -1;
    find('research_content')?.replaceChildren();
    void this.#fetch();
  }

  /** Loads the next page of results. It is called many times while the list scrolls near its end. */
  #fetchNext(): void {
    if (this.#isWaiting || this.#page >= this.#pages) return;
    this.#page += 1;
    void this.#fetch();
  }

  async #fetch(): Promise<void> {
    const word = this.#field?.value ?? '';
    // A host's page may have no choice of providers.
    const name = (find('imageProviders') as HTMLSelectElement | null)?.value || 'flickr';
    const provider = this.parts.provider(name);
    if (isEmpty(word) || !provider) {
      this.#pages = 0;
      this.#asked = '';
      this.#isWaiting = false;
      return;
    }
    const key = [name, PAGE_SIZE, this.#page, word].join('|');
    this.#asked = key;
    this.#isWaiting = true;
    const model = this.#found.get(key) ?? (await ask(provider, this.#page, word));
    if (model) this.#found.set(key, model);
    if (this.#asked !== key) return;
    this.#isWaiting = false;
    // After a failure, the next scrolling asks for the same page again.
    if (!model && this.#page > 0) this.#page -= 1;
    if (!model || !this.#isShown) return;
    this.#pages = model.pages;
    find('research_content')?.append(...model.photos.map(thumbnail));
  }

  /** Creates the field for the search word. The map is blocked while it has the focus. */
  #newField(word: string): HTMLInputElement {
    const field = make('input', 'txt_researchWord');
    field.value = word;
    field.ariaLabel = 'Search for pictures';
    const { hooks, returnFocusToMap } = this.parts;
    let isBlocking = false;
    field.addEventListener('focus', () => {
      if (!isBlocking) backend.enterBlockedState();
      isBlocking = true;
      hooks.onKBEnter = () => this.#search();
    });
    field.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || isComposing(event)) return;
      event.stopPropagation();
      this.#search();
    });
    field.addEventListener('blur', () => {
      if (!isBlocking) return;
      isBlocking = false;
      backend.leaveBlockedState();
      hooks.onKBEnter = undefined;
      returnFocusToMap();
    });
    return field;
  }
}

async function ask(provider: ImageProvider, page: number, word: string): Promise<FoundPhotos | undefined> {
  try {
    return provider.model(await provider(PAGE_SIZE, page, word), PAGE_SIZE);
  } catch {
    // Without a connection the list stays as it is.
    return undefined;
  }
}

/** A thumbnail to drag onto the map, which gets the address of the large picture. */
function thumbnail({ thumb, normal, title }: FoundPhoto): HTMLElement {
  const picture = make('img');
  Object.assign(picture, { src: thumb, alt: title, width: THUMB, height: THUMB });
  const link = make('a', '', picture);
  Object.assign(link, { href: normal, title });
  link.addEventListener('click', (event) => event.preventDefault());
  return link;
}
