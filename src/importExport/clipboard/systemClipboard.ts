/**
 * Copy, cut and paste with the system clipboard. It gets the copied items, which any page of the editor can read, and their texts
 * as an outline for other programs.
 */
import { Guid } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import { clipboard, clipboardFromXml, clipboardToText } from '../../model/live/clipboard/clipboard.ts';
import { pasteWithEarlierCut } from '../../model/live/clipboard/earlierCut.ts';
import { copyAndKeep, cutAndKeep } from '../../model/live/clipboard/lastCopied.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { checkAmount } from '../amounts.ts';
import { pasteText } from '../outlines/pasteText.ts';
import { copiedHtml } from './copiedHtml.ts';
import { linksOfLines, withListLevels } from './listLevels.ts';
import { isAnyPictureMissing } from './missingPictures.ts';

/** The content of the clipboard. The types are unknown, since the page or a host may replace the service that reads it. */
interface ClipboardContent {
  readonly text?: unknown;
  readonly html?: unknown;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

interface ClipboardParts {
  readonly settings: Pick<Settings, 'useSystemClipboard'>;
  activeMap(): MindMap | null;
  /** The map gets the keys now, no text is being written there, and no guided tour is running. */
  isListening(): boolean;
  /** Calls `paste`, and moves the view to the new items. */
  showingNew(paste: () => boolean): boolean;
  /** Shows a progress message before it calls `paste`, and tells the user if that was too much. */
  withProgress(paste: () => void): void;
  /** Tells the user what was not pasted. */
  tell(words: string): void;
}

const LEFT_BEHIND = 'Some pictures did not come along: they are kept where this was copied.';

/** Old browsers can copy only a single text. They get this mark, and the items themselves stay in the page. */
const MARKER = 'Tessaly:ClipboardData[2D17A2B4CDA649D7AE730950670374BC]=';

/** From so many characters on, pasting takes long enough for a progress message. */
const LONG = 50_000;

/** The handlers for the page's clipboard service. They return null to leave the event to the browser. */
export function systemClipboard({
  settings,
  activeMap,
  isListening,
  showingNew,
  withProgress,
  tell,
}: ClipboardParts) {
  const mapAtHand = () => (settings.useSystemClipboard && isListening() ? activeMap() : null);
  const tellLeftBehind = async (topics: readonly Topic[]) => {
    if (await isAnyPictureMissing(topics)) tell(LEFT_BEHIND);
  };
  return {
    onPopulateClipboard(isCut: boolean, isIe: boolean): { text: string; html: string } | null {
      const map = mapAtHand();
      if (!map) return null;
      const items = isCut ? cutAndKeep(map) : copyAndKeep(map);
      const { object } = clipboard;
      if (!object) return null;
      const mark = MARKER + object.guid;
      if (isIe) return { text: mark, html: mark };
      const text = clipboardToText(object);
      return { text, html: copiedHtml(text, items) };
    },

    /** Returns whether it has pasted. */
    onPasteFromClipboard(content: ClipboardContent, isIe: boolean): boolean | null {
      const map = mapAtHand();
      if (!map) return null;
      const [text, html] = [textOf(content.text), textOf(content.html)];
      const paste = () =>
        showingNew(() =>
          isIe
            ? pasteMarked(map, html)
            : pasteItems(map, html, tellLeftBehind) ||
              pasteLines(map, withListLevels(text, html), linksOfLines(text, html)),
        );
      if (text.length <= LONG) return paste();
      withProgress(() => activeMap() === map && paste());
      return true;
    },
  };
}

function pasteMarked(map: MindMap, text: string): boolean {
  const [, id] = text.split(MARKER);
  if (id === undefined) return pasteLines(map, text);
  if (!clipboard.object || clipboard.object.guid !== Guid.from(id)) return false;
  paste(map);
  return true;
}

/** `arrived` is called with the new topics if they were not copied on this page. */
function pasteItems(
  map: MindMap,
  html: string,
  arrived: (topics: readonly Topic[]) => Promise<void>,
): boolean {
  const data = clipboardFromXml(contentOf(html));
  if (!data) return false;
  const { topicStartingData, boundaryStartingData, relationStartingData } = data;
  const groups = [topicStartingData, boundaryStartingData, relationStartingData].flat();
  checkAmount(
    groups.flatMap(({ items }) => items.flatMap((item) => (item.kind === 'topic' ? item.record : []))),
  );
  // Uses the page's own object if it is the same: a paste moves items that were cut here, and knows them by this object.
  const known = clipboard.object?.guid === data.guid ? clipboard.object : undefined;
  clipboard.object = known ?? data;
  clipboard.lastActionWasCut = false;
  const { length } = map.topics;
  pasteWithEarlierCut(clipboard.object, () => paste(map));
  if (!known) void arrived(map.topics.slice(length));
  return true;
}

function pasteLines(map: MindMap, text: string, links?: readonly (string | undefined)[]): boolean {
  if (text) pasteText(map, text, links);
  return text !== '';
}

const MARKS = { start: '<!--StartFragment-->', end: '<!--EndFragment-->' };

/** The copied items in the HTML, without the marks that browsers and systems add around them. */
function contentOf(html: string): string {
  const start = html.indexOf(MARKS.start);
  const end = html.indexOf(MARKS.end, start);
  const fragment = start < 0 || end < 0 ? html : html.slice(start + MARKS.start.length, end);
  // Pages may be long, and slow to read as XML.
  if (!fragment.includes('clipboardData')) return '';
  return fragment.slice(Math.max(0, fragment.search(/<\?xml|<ovm:clipboardData/)));
}
