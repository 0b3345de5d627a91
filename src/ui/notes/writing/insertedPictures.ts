import { make } from '../../dom.ts';
import { embeddedPicture } from '../storePicture.ts';
import type { NoteEditor } from './joditEditor.ts';
import type { NoteHistory } from './noteHistory.ts';

/** Stores a picture, given as a data URL, and returns its address. Undefined when it is refused, or is no picture. */
export type StorePicture = (data: string | undefined) => Promise<string | undefined>;

const EMBEDDED = 'img[src^="data:"]';

/** Loads a picture before it replaces another one, so that its place is never empty. */
async function load(address: string): Promise<void> {
  const picture = Object.assign(new Image(), { src: address });
  await picture.decode().catch(() => undefined);
}

/** Browsers rewrite the blank before a new letter, which moves a range from behind the blank to before it. This corrects it. */
function stayBehindBlank(place: Range, { startContainer: text, startOffset: at }: StaticRange): void {
  if (!(text instanceof Text) || place.startContainer !== text) return;
  if (/^\s+$/.test(text.data.slice(place.startOffset, at))) place.setStart(text, Math.min(at, text.length));
}

/** Pictures in a note. A new one is shown at once, with its data in the note, and stored while people write on. */
export class InsertedPictures {
  /** The stored address of each picture, by its data: undo brings the data back. */
  readonly #storing = new Map<string, Promise<string | undefined>>();

  constructor(
    private readonly editor: NoteEditor,
    private readonly history: NoteHistory,
    private readonly store: StorePicture,
  ) {
    const { e, editor: text, s } = editor;
    // Selects the picture, so that keys work on it.
    text.addEventListener('click', ({ target }) => {
      if (target instanceof HTMLImageElement) s.select(target);
    });
    e.on('afterInsertImage', (picture: HTMLImageElement) => {
      // Jodit has marked the place of the cursor for this, and doesn't remove the marks.
      e.fire('removeMarkers');
      const address = picture.getAttribute('src') ?? '';
      if (address.startsWith('//')) picture.src = `https:${address}`;
      void this.storeAll();
    });
    e.on('afterCommand', (command: string) => {
      if (/^(un|re)do$/.test(command)) void this.storeAll();
    });
  }

  /** Inserts pictures in place of what is selected now, even if people type on while the files are read. */
  async insert(files: readonly Blob[]): Promise<void> {
    const { s, editor: text } = this.editor;
    if (!s.range.collapsed) this.editor.execCommand('delete');
    const place = s.range.cloneRange();
    const asPasted = new StaticRange(place);
    for (const file of files) {
      const data = await embeddedPicture(file).catch(() => undefined);
      // Without data, this only tells the user that the file is no picture.
      if (!data) await this.store(data);
      if (!data || !text.contains(place.startContainer)) continue;
      this.history.end();
      stayBehindBlank(place, asPasted);
      const isCursor = s.range.compareBoundaryPoints(Range.START_TO_START, place) === 0;
      place.insertNode(Object.assign(make('img'), { src: data }));
      place.collapse(false);
      // Beside an empty text, an input method would write its first letter twice.
      text.normalize();
      if (isCursor) s.selectRange(place.cloneRange());
      this.history.end();
    }
    await this.storeAll();
  }

  get #embedded(): NodeListOf<HTMLImageElement> {
    return this.editor.editor.querySelectorAll(EMBEDDED);
  }

  /** Keeps the data that an older note holds, whether or not the service would take it. */
  leaveEmbedded(): void {
    for (const { src } of this.#embedded) this.#storing.set(src, Promise.resolve(src));
  }

  async storeAll(): Promise<void> {
    for (const picture of this.#embedded) {
      const { src } = picture;
      const storing = this.#storing.get(src) ?? this.store(src);
      this.#storing.set(src, storing);
      const address = await storing;
      if (address && address !== src) await load(address);
      // Meanwhile the panel may have closed, or the picture gone.
      if (address === src || !picture.isConnected || picture.src !== src) continue;
      this.history.change(() => (address ? picture.setAttribute('src', address) : picture.remove()));
    }
  }
}
