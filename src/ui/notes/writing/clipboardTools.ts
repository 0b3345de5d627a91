/** Clipboard tools, for people without a keyboard. */
import type { NoteEditor } from './joditEditor.ts';

const NOT_READ = 'Paste by keys or by the menu of the text: the browser lets no tool do it.';

async function readClipboard(): Promise<DataTransfer> {
  const data = new DataTransfer();
  for (const item of await navigator.clipboard.read()) {
    for (const type of item.types) {
      const content = await item.getType(type);
      if (type.startsWith('image/')) data.items.add(new File([content], 'picture', { type }));
      else data.setData(type, await content.text());
    }
  }
  return data;
}

/** Pastes in the same way as keys do, by an event. */
export async function paste({ editor: text, message, s }: NoteEditor): Promise<void> {
  const place = s.range.cloneRange();
  try {
    const clipboardData = await readClipboard();
    // Meanwhile the browser may have asked, and the note may have closed.
    if (!text.isConnected) return;
    s.selectRange(place);
    const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true });
    // Firefox ignores data that is given to the constructor.
    Object.defineProperty(event, 'clipboardData', { value: clipboardData });
    text.dispatchEvent(event);
  } catch (error) {
    console.error(error);
    if (text.isConnected) message.info(NOT_READ, 6000);
  }
}

export function selectAll({ editor: text, s }: NoteEditor): void {
  s.focus({ preventScroll: true });
  getSelection()?.selectAllChildren(text);
}
