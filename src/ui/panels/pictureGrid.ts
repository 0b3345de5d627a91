import type { PictureGroup } from '../../model/live/pictures/pictureLibrary.ts';
import { pictureInWords } from '../../model/records/pictureWords.ts';
import { byId, make } from '../dom.ts';
import { isSeen } from '../keys/focus.ts';
import { rovingTabIndex } from '../keys/rovingTabIndex.ts';

/** The guided tour finds the pictures by the second class of each pair. */
const PICTURES = { holder: 'image_library_img_holder', picture: 'img_image_library' };
const ICONS = { holder: 'icons_library_img_holder', picture: 'img_icons_library' };

/** The kinds of grid. The kind is part of each picture's id: `btn-img-0`, `btn-img-1` … */
const KINDS = { img: PICTURES, ico: ICONS, bg: PICTURES, fg: PICTURES } as const;

export interface PictureGridSettings {
  readonly holder: string;
  readonly kind: keyof typeof KINDS;
  groups(): readonly PictureGroup[];
  choose(id: string): void;
}

/** A built-in library to choose from, in groups. It is built when it is first seen. */
export class PictureGrid {
  readonly #buttons = new Map<string, HTMLButtonElement>();
  readonly #holder: HTMLElement;
  readonly #setTabStop: ReturnType<typeof rovingTabIndex>;
  #marked: readonly (string | null)[] = [];

  constructor(private readonly settings: PictureGridSettings) {
    this.#holder = byId(settings.holder);
    this.#setTabStop = rovingTabIndex(this.#holder);
  }

  /** Shows the grid, if its tab is open, with the current picture in sight. */
  open(): void {
    if (!isSeen(this.#holder)) return;
    if (this.#buttons.size === 0) this.#build();
    const current = this.#holder.querySelector<HTMLButtonElement>('[aria-pressed=true]');
    if (!current) return;
    this.#setTabStop(current);
    this.#holder.scrollTop = current.offsetTop - (this.#holder.clientHeight - current.offsetHeight) / 2;
  }

  /** Marks what the selected topics or the map have now. */
  mark(ids: readonly (string | null)[]): void {
    this.#marked = ids;
    // Some libraries come a moment after the page.
    if (this.#buttons.size === 0 && isSeen(this.#holder)) this.#build();
    for (const [id, button] of this.#buttons) button.ariaPressed = String(ids.includes(id));
  }

  #build(): void {
    this.#holder.append(...this.settings.groups().flatMap((group) => this.#group(group)));
    if (this.#buttons.size === 0) return;
    this.mark(this.#marked);
    this.#setTabStop(this.#buttons.values().next().value);
  }

  #group({ name, items }: PictureGroup): HTMLElement[] {
    const heading = make('h3', 'text_tab', name);
    const pictures = make('div', 'pic_tab', ...items.map((item) => this.#entry(item)));
    pictures.role = 'group';
    pictures.ariaLabel = name;
    return [heading, pictures];
  }

  #entry({ name, value, path }: PictureGroup['items'][number]): HTMLElement {
    const { kind, choose } = this.settings;
    const picture = make('img', KINDS[kind].picture);
    picture.id = `btn-${kind}-${this.#buttons.size}`;
    picture.loading = 'lazy';
    picture.fetchPriority = 'low';
    // Dragged onto the map, it would be added there as a small copy.
    picture.draggable = false;
    picture.alt = pictureInWords(name);
    picture.src = path;
    const button = make('button', KINDS[kind].holder, picture);
    button.title = picture.alt;
    button.addEventListener('click', () => choose(value));
    this.#buttons.set(value, button);
    return button;
  }
}
