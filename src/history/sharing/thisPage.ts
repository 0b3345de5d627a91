/** What a shared map knows of its page: who is there, what the hand does, and where news go that people must hear of. */
import type { GuidD } from '../../foundation/guid.ts';
import type { IMapItem, MapItem } from '../../model/live/item.ts';
import type { TwoVersions } from './notes.ts';
import type { Replaced } from './replaced.ts';

export interface Writer {
  /** Names this page among all that have the map open: the person, a space, and a word for the page. */
  readonly page: string;
  /** Milliseconds since 1970. */
  now(): number;
  /** Hands on what has changed here, as texts by key, in one piece; and what stood there before. */
  send(values: ReadonlyMap<string, string>, replaced: ReadonlyMap<string, Replaced>): void;
}

/** Everybody who has the map open. */
export interface Company extends Pick<Writer, 'page'> {
  /** Who works on a page; nothing for one that has left. */
  whoIs(page: string): { readonly name: string; readonly color: string } | undefined;
}

/** The time that this page spends with the map. */
export interface Session extends Writer, Company {
  /** The page only follows the others: nothing of it is told. */
  readonly readOnly: boolean;
  /** Others are in the map. */
  readonly isOngoing: boolean;
  readonly news: News;
}

/** What people must hear of, since the map does not show it. */
export interface News {
  /** Texts that were written here are not on the map: somebody else has changed the same ones, and theirs stay. */
  onGivenWay(texts: readonly string[]): void;
  /** The other way round: somebody else wrote this text at the same time, and it has given way. */
  onReplaced(text: string): void;
  /** Two people have changed the same lines of notes at the same time. */
  onTwice(lines: readonly TwoVersions[]): void;
  /** These were deleted by somebody who did not know what others were doing there, and are back on this map. */
  onReturned(items: readonly MapItem[]): void;
  /** One has taken back here what had made or written these, or deleted them again, but others have worked there since. */
  onKept(items: readonly MapItem[]): void;
  /** One has undone here what had deleted these. */
  onUndeleted(items: readonly GuidD[]): void;
  /** Others have deleted the topics on which an earlier page had written this: it stands on new ones. */
  onSavedWords(topics: readonly MapItem[]): void;
  /**
   * The words on these items were deleted or cut just after they had been written, so nobody can have read them: others have
   * deleted what was `writtenHere`, or this page has deleted what others wrote who have left. Notes are HTML.
   */
  onDeletedUnread(words: ReadonlyMap<GuidD, readonly string[]>, writtenHere: boolean): void;
  /** Others have deleted or cut what was selected here. */
  onTakenAway(items: readonly MapItem[]): void;
}

/** Items of which nothing may be taken away at the moment, since somebody works on them. */
export type IsInHand = (item: IMapItem) => boolean;

export interface Hand {
  /** Something is being dragged: what others do has to wait. */
  isBusy(): boolean;
  readonly holds: IsInHand;
  /** With which text somebody has begun to write on an item here; nothing when nobody does. */
  seenText?(item: IMapItem): string | undefined;
}

export const NO_HAND: Hand = { isBusy: () => false, holds: () => false };
