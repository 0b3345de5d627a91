import { newSessionId } from '../foundation/guid.ts';
import { delay } from '../foundation/timers.ts';
import type { EditedPicture, PictureSaveAnswer, SavePicture } from '../importExport/photoEditing.ts';
import type { ErrorHook } from './errorHook.ts';
import type { PageServices } from './pageServices/pageServices.ts';

interface PhotoEditorParts {
  /** `Aviary` is read at each use, since the page or a host adds its photo editor later. */
  readonly services: Pick<PageServices, 'Aviary' | 'downloadBlob'>;
  readonly errors: Pick<ErrorHook, 'errorIsAlert'>;
  tell(paragraphs: readonly string[]): void;
  block(): void;
  unblock(): void;
}

/** A host may return an address in place of the picture. If the page may not fetch it, the service can: the address is kept. */
const readIfAllowed = (
  picture: EditedPicture,
  { downloadBlob }: Pick<PageServices, 'downloadBlob'>,
): Promise<EditedPicture> =>
  new Promise((resolve) => {
    if (typeof picture === 'string') downloadBlob(picture, (blob) => resolve(blob ?? picture));
    else resolve(picture);
  });

/** How long to wait for the picture to load, in milliseconds. The map shows it already, so it is mostly in the cache. */
const TIMEOUT = 2000;

/** Photo editors of hosts take the picture from an element of the page. */
async function putIntoPage(id: string, source: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.id = id;
  document.getElementById('myStuff')?.append(picture);
  const loaded = new Promise((resolve) => {
    picture.onload = picture.onerror = resolve;
  });
  picture.src = source;
  await Promise.race([loaded, delay(TIMEOUT)]);
  return picture;
}

/** Opens the page's photo editor. While it is open, the map is blocked, and uncaught errors are neither shown nor reported. */
export class PhotoEditor {
  constructor(private readonly parts: PhotoEditorParts) {}

  /** A host's photo editor stays open after a save if `closesBySaving` is false. */
  async open(source: string, save: SavePicture, closesBySaving = true): Promise<void> {
    const { services, errors, tell, block, unblock } = this.parts;
    const { Aviary } = services;
    if (!Aviary.launchEditor) return;
    block();
    errors.errorIsAlert = false;
    let isOpen = true;
    const id = `aviary_image_${newSessionId()}`;
    const picture = await putIntoPage(id, source);
    const close = () => {
      if (!isOpen) return;
      isOpen = false;
      errors.errorIsAlert = true;
      picture.remove();
      unblock();
    };
    const take = async (edited: EditedPicture) => {
      const answer = await save(await readIfAllowed(edited, services));
      // A host's photo editor, which saves an address, cannot show the problem, nor can one that is closed.
      if (answer.problem && (typeof edited === 'string' || !isOpen)) tell([answer.problem]);
      return answer;
    };
    function onSaver(id: string, picture: Blob): Promise<PictureSaveAnswer>;
    function onSaver(id: string, address: string): boolean;
    function onSaver(_: string, edited: EditedPicture) {
      const answer = take(edited);
      return typeof edited === 'string' ? closesBySaving : answer;
    }
    try {
      Aviary.launchEditor(id, source, onSaver, (text) => tell([text]), close);
    } catch (error) {
      close();
      throw error;
    }
  }
}
