/** Tells the user of changes by others that would be easy to miss on the map, such as replaced texts and deleted topics. */
import { recall, remember } from '../../../foundation/browser/windowMemory.ts';
import type { Guid } from '../../../foundation/guid.ts';
import { linesOf } from '../../../foundation/texts/noteLines.ts';
import type { MapItem } from '../../../model/live/item.ts';
import type { MindMap } from '../../../model/live/map.ts';
import { dependenciesOf } from '../../../model/live/walks.ts';
import type { LineConflict } from '../../../sharing/conflicts/notes.ts';
import type { NewsListener } from '../../../sharing/sharingPorts.ts';
import type { UiHooks } from '../../../ui/hooks.ts';
import { nameOf } from '../../spoken/itemWords.ts';

const BROUGHT_BACK = 'The server had lost some of the work on this map. It is back now.';
const OWN_TEXT_REPLACED =
  'Somebody else has changed the same text as you, and theirs stays. You had written:';
const OTHERS_TEXT_REPLACED = 'Two people have changed the same text at once. This one has given way:';
const TWICE = 'Two people have changed the same lines of a note at once. Both versions stand there now:';
const RETURNED = 'Somebody was still working on this when it was taken away, so it is back:';
const KEPT = 'Somebody else has worked on this since, so it stays:';
const SAVED_WORDS = 'Somebody else has deleted this while you were away. What you had written there is back:';
const DELETED_UNREAD = 'Somebody else has deleted what you had just written:';
const YOU_DELETED_UNREAD = 'You have deleted what somebody else had just written:';
const TAKEN_AWAY = 'Somebody else has taken away what you had selected:';
const ALL_LEFT = 'Everybody else has left.';

/** The text of a note, with a blank between lines. The import code could read it, too, but would then load with every map. */
function textOfNote(html: string): string {
  const spaced = html.replace(/<(br|\/(div|h\d|li|p|td))\b/g, ' $&');
  return new DOMParser().parseFromString(spaced, 'text/html').body.textContent?.trim() ?? '';
}

/** The words of a line, for comparisons: editors may write the same line with other tags and blanks. */
const wordsIn = (line: string): string =>
  line
    .replace(/<[^>]*>/g, '')
    .replace(/\s+/g, ' ')
    .trim();

const quoted = (news: string, texts: readonly string[]): string =>
  `${news} ${texts.map((text) => `“${text}”`).join(', ')}`;

/** Leaves out items that others in the list imply, such as the children of a topic or the relationships at it. */
function topmostOf(items: readonly MapItem[]): readonly MapItem[] {
  const all = new Set(items);
  return items.filter((item) => !dependenciesOf(item).some((dependency) => all.has(dependency)));
}

/**
 * A message that is true as long as one of its items is still there, or still gone if `areThere` is false. It is stored in the
 * browser, where pages from before and after an update of the editor read it, so its members keep their names.
 */
interface Report {
  readonly text: string;
  readonly items: readonly Guid[];
  readonly areThere: boolean;
  /** If given, the message is true as long as a note contains both versions of one of these lines. */
  readonly lines?: readonly LineConflict[] | undefined;
}

export class MapNews implements NewsListener {
  /** What screen readers were last told about who is there. */
  #spoken = ALL_LEFT;
  /** Under which name the messages are remembered: they stay on the page when the map is reopened. */
  readonly #storageName: string;
  #reports: readonly Report[];
  /** To call when the map is closed. */
  readonly close: () => void;

  constructor(
    private readonly ui: Pick<UiHooks, 'onBackendEvent'>,
    private readonly map: MindMap,
  ) {
    this.#storageName = `told of ${map.id}`;
    this.#reports = recall(this.#storageName) ?? [];
    this.close = map.journal.onChangeLast(() => this.removeOutdated());
  }

  /** Tells screen readers who is there. Not to be called when the connection breaks, since nobody has left then. */
  announcePeople(names: readonly string[] | null): void {
    const words = names && names.length > 1 ? `Here now: ${names.join(', ')}` : ALL_LEFT;
    if (words !== this.#spoken) this.ui.onBackendEvent('onSpoken', words);
    this.#spoken = words;
  }

  /** Shows a message that stays until the user closes it. */
  tell(text: string): void {
    this.ui.onBackendEvent('onMapNews', text);
  }

  onBroughtBack(): void {
    this.tell(BROUGHT_BACK);
  }

  onOwnTextsReplaced(texts: readonly string[]): void {
    this.tell(quoted(OWN_TEXT_REPLACED, texts));
  }

  onOthersTextReplaced(text: string): void {
    this.tell(quoted(OTHERS_TEXT_REPLACED, [text]));
  }

  onLineConflicts(lines: readonly LineConflict[]): void {
    const topics = this.map.getTopics(lines.map(({ topic }) => topic));
    if (topics.length > 0) this.#reportOnItems(TWICE, topics, lines);
  }

  onReturned(items: readonly MapItem[]): void {
    this.#reportOnItems(RETURNED, topmostOf(items));
  }

  /** This message disappears by itself, since the map shows the items, too. */
  onKept(items: readonly MapItem[]): void {
    this.#reportBriefly(KEPT, topmostOf(items), true);
  }

  onUndeleted(items: readonly Guid[]): void {
    const back = new Set(items);
    this.#keepWhere(
      ({ items, areThere, lines }) => !areThere || lines !== undefined || !items.some((id) => back.has(id)),
    );
  }

  onSavedWords(topics: readonly MapItem[]): void {
    this.#reportOnItems(SAVED_WORDS, topics);
  }

  onDeletedUnread(words: ReadonlyMap<Guid, readonly string[]>, writtenHere: boolean): void {
    const texts = [...words.values()].flat();
    const readable = texts.map((text) => (text.startsWith('<html>') ? textOfNote(text) : text));
    const text = quoted(writtenHere ? DELETED_UNREAD : YOU_DELETED_UNREAD, readable);
    this.tell(text);
    this.#note({ text, items: [...words.keys()], areThere: false });
  }

  /** This message disappears by itself, since the items may be back in a moment. */
  onSelectionDeleted(items: readonly MapItem[]): void {
    this.#reportBriefly(TAKEN_AWAY, items, false);
  }

  #reportBriefly(news: string, items: readonly MapItem[], areThere: boolean): void {
    const text = quoted(news, items.map(nameOf));
    this.ui.onBackendEvent('onStepNews', text);
    this.#note({ text, items: items.map(({ id }) => id), areThere });
  }

  #reportOnItems(news: string, items: readonly MapItem[], lines?: readonly LineConflict[]): void {
    const text = quoted(news, items.map(nameOf));
    this.tell(text);
    this.#note({ text, items: items.map(({ id }) => id), areThere: true, lines });
  }

  #note(report: Report): void {
    this.#keep([...this.#reports, report]);
  }

  #keep(report: readonly Report[]): void {
    this.#reports = report;
    remember(this.#storageName, report);
  }

  /** Removes messages that are not true any more. Also to call when the map is reopened, since others may have changed it. */
  removeOutdated(): void {
    this.#keepWhere(({ items, areThere, lines }) =>
      lines
        ? lines.some((line) => this.#hasBoth(line))
        : items.some((id) => (this.map.getItem(id) !== null) === areThere),
    );
  }

  #hasBoth({ topic, versions }: LineConflict): boolean {
    const lines = linesOf(this.map.getTopic(topic)?.note.html.getValue() ?? '').map(wordsIn);
    // Both users may have written more behind their version. Lines begin with their depth, and an emptied one is nothing else.
    const indexOfLine = (words: string) =>
      lines.findIndex((line) => line === words || (/ /.test(words) && line.startsWith(words)));
    // Each version needs a line of its own. The longer one may begin with the other, so it comes first.
    const longestFirst = versions.map(wordsIn).sort((a, b) => b.length - a.length);
    return longestFirst.every((words) => {
      const index = indexOfLine(words);
      return index >= 0 && lines.splice(index, 1).length > 0;
    });
  }

  #keepWhere(isTrue: (report: Report) => boolean): void {
    const before = this.#reports;
    if (before.every(isTrue)) return;
    this.#keep(before.filter(isTrue));
    const texts = new Set(this.#reports.map(({ text }) => text));
    for (const { text } of before) if (!texts.has(text)) this.ui.onBackendEvent('onNewsOver', text);
  }
}
