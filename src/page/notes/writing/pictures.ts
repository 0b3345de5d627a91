import { make } from '../../dom.ts';
import { embeddedPicture } from '../notePictures.ts';
import type { Editor } from './borrowedEditor.ts';
import type { NoteHistory } from './noteHistory.ts';

/** Stores a picture, given as data, and answers its address. Nothing where it is refused, or is none. */
export type KeepPicture = (data: string | undefined) => Promise<string | undefined>;

const EMBEDDED = 'img[src^="data:"]';

/** So that the place of the picture is never empty. */
async function load(address: string): Promise<void> {
  const picture = Object.assign(new Image(), { src: address });
  await picture.decode().catch(() => undefined);
}

/** With the next letter, browsers write the blank before it anew, and take a range that ends there back before it. */
function stayBehindBlank(place: Range, { startContainer: text, startOffset: at }: StaticRange): void {
  if (!(text instanceof Text) || place.startContainer !== text) return;
  if (/^\s+$/.test(text.data.slice(place.startOffset, at))) place.setStart(text, Math.min(at, text.length));
}

/** Pictures of a note: seen at once, as a part of its text, and then kept where all others are while people write on. */
export class Pictures {
  /** By their data: undo brings a picture back as it was at first. */
  private readonly kept = new Map<string, Promise<string | undefined>>();

  constructor(
    private readonly editor: Editor,
    private readonly history: NoteHistory,
    private readonly keep: KeepPicture,
  ) {
    const { e, editor: text, s } = editor;
    // So that keys work on it.
    text.addEventListener('click', ({ target }) => {
      if (target instanceof HTMLImageElement) s.select(target);
    });
    e.on('afterInsertImage', (picture: HTMLImageElement) => {
      // It has marked the place of the cursor, and forgets that.
      e.fire('removeMarkers');
      const address = picture.getAttribute('src') ?? '';
      if (address.startsWith('//')) picture.src = `https:${address}`;
      void this.keepAll();
    });
    e.on('afterCommand', (command: string) => {
      if (/^(un|re)do$/.test(command)) void this.keepAll();
    });
  }

  /** In place of what is selected now, whatever is written until they have been read. */
  async insert(files: readonly Blob[]): Promise<void> {
    const { s, editor: text } = this.editor;
    if (!s.range.collapsed) this.editor.execCommand('delete');
    const place = s.range.cloneRange();
    const asPasted = new StaticRange(place);
    for (const file of files) {
      const data = await embeddedPicture(file).catch(() => undefined);
      if (!data) await this.keep(data);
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
    await this.keepAll();
  }

  private get embedded(): NodeListOf<HTMLImageElement> {
    return this.editor.editor.querySelectorAll(EMBEDDED);
  }

  /** What an older note holds stays there, whether or not the service would take it. */
  leaveAll(): void {
    for (const { src } of this.embedded) this.kept.set(src, Promise.resolve(src));
  }

  async keepAll(): Promise<void> {
    for (const picture of this.embedded) {
      const { src } = picture;
      const keeping = this.kept.get(src) ?? this.keep(src);
      this.kept.set(src, keeping);
      const address = await keeping;
      if (address && address !== src) await load(address);
      // Meanwhile the panel may have closed, or the picture gone.
      if (address === src || !picture.isConnected || picture.src !== src) continue;
      this.history.change(() => (address ? picture.setAttribute('src', address) : picture.remove()));
    }
  }
}
