/** What a shared map needs from its page: who else is there, what the user is working on, and where to report news. */
import type { Guid } from '../foundation/guid.ts';
import type { MapItem, MapObject } from '../model/live/item.ts';
import type { LineConflict } from './conflicts/notes.ts';
import type { Replaced } from './outgoing/replaced.ts';

export interface Writer {
  /** Names this page among all that have the map open: the person, a space, and a word for the page. */
  readonly page: string;
  /** Milliseconds since 1970, by the service's clock. */
  now(): number;
  /** Sends what has changed here, as texts by key, at once. `replaced` is what stood there before. */
  send(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>): void;
}

/** Everybody who has the map open. */
export interface Participants extends Pick<Writer, 'page'> {
  /** The person who works on a page; undefined for a page that has left. */
  whoIs(page: string): { readonly name: string; readonly color: string } | undefined;
}

/** This page's connection with the others, while it has the map open. In the editor, that is a `SharingSession`. */
export interface Session extends Writer, Participants {
  /** The page shows what others do, and sends nothing itself. */
  readonly readOnly: boolean;
  /** Others are in the map. */
  readonly isOngoing: boolean;
  readonly news: NewsListener;
}

/** What people must hear of, since the map does not show it. */
export interface NewsListener {
  /** These texts were written here and are not on the map: somebody else has changed the same ones, and theirs stay. */
  onOwnTextsReplaced(texts: readonly string[]): void;
  /** This text is not on the map: somebody else wrote it while the same one was changed here, and that one stays. */
  onOthersTextReplaced(text: string): void;
  /** Two people have changed the same lines of notes at the same time. */
  onLineConflicts(lines: readonly LineConflict[]): void;
  /** These were deleted by somebody who did not know what others were doing there, and are back on this map. */
  onReturned(items: readonly MapItem[]): void;
  /** An undo or redo here would have deleted these or changed their texts, but others have worked on them since: they stay. */
  onKept(items: readonly MapItem[]): void;
  /** An undo or redo here has brought back these deleted items. */
  onUndeleted(items: readonly Guid[]): void;
  /** Words that an earlier page had written on topics which others have deleted: they are on these new topics now. */
  onSavedWords(topics: readonly MapItem[]): void;
  /**
   * The words on these items were deleted or cut just after they had been written, so nobody can have read them: others have
   * deleted what was `writtenHere`, or this page has deleted what others wrote who have left. Notes are HTML.
   */
  onDeletedUnread(words: ReadonlyMap<Guid, readonly string[]>, writtenHere: boolean): void;
  /** Others have deleted or cut what was selected here. */
  onSelectionDeleted(items: readonly MapItem[]): void;
}

/** Items of which nothing may be taken away at the moment, since somebody works on them. */
export type IsInHand = (item: MapObject) => boolean;

/** What the user of this page is doing with the map. */
export interface UserActivity {
  /** Something is being pressed or dragged: what others do has to wait. */
  isBusy(): boolean;
  readonly holds: IsInHand;
  /** The text that an item had when the user began to edit it; undefined when its text is not being edited. */
  seenText?(item: MapObject): string | undefined;
}

export const NO_ACTIVITY: UserActivity = { isBusy: () => false, holds: () => false };
