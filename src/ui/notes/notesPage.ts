/** The editor of notes on a page of its own, for native hosts, which drive it by these functions. */

import { setStyleVariables } from '../appearance.ts';
import { byId } from '../dom.ts';
import { keepUndoInField } from '../keys/fieldUndo.ts';
import { toStored } from './noteText.ts';
import type { RichText } from './richText.ts';

let editor: RichText | undefined;
/** Identifies the editor while it loads, so that it doesn't appear if it is destroyed meanwhile. */
let wantedEditor: symbol | undefined;

setStyleVariables(document.documentElement);
keepUndoInField();

Object.assign(globalThis, {
  /** Puts the editor in the place of the text area, and tells when it is there. */
  async orvella_notes_create(onReady?: () => void): Promise<void> {
    if (wantedEditor) return;
    const own = Symbol('editor');
    wantedEditor = own;
    const { RichText } = await import('./richText.ts');
    if (wantedEditor !== own) return;
    const area = byId('editor1') as HTMLTextAreaElement;
    editor = new RichText({ area, popups: document.body, storePicture: async (data) => data });
    onReady?.();
  },

  /** Shows a note, ready for typing after it. */
  orvella_notes_startNotes(html: string): void {
    if (!editor) return;
    editor.html = html;
    editor.focusEnd();
  },

  /** The note as topics keep it. */
  orvella_notes_getNotes: (): string => (editor ? toStored(editor.html) : ''),

  /** The text area comes back as it was. */
  orvella_notes_destroy(): void {
    wantedEditor = undefined;
    editor?.destroy();
    editor = undefined;
    (byId('editor1') as HTMLTextAreaElement).value = '';
  },
});
