/** What people write on topics and relationships: the work that hurts most when it is lost. */
import type { Guid } from '../../foundation/guid.ts';
import { PropertyId } from '../../model/properties/edits.ts';
import { splitLinks } from '../../model/records/links.ts';
import { personOn } from '../pageName.ts';
import type { ValueDraft } from '../readStep.ts';
import type { Participants } from '../sharingPorts.ts';
import { ASPECT, type SharedValue, type SharedValues, type ValueKey } from '../values.ts';
import { isList, mergeLists, type TextWithChanges } from './lists.ts';
import { joinNotes, type LineConflict, NOTE } from './notes.ts';

export const TEXT = String(PropertyId.property_Change_Topic_Text);
export const LABEL = String(PropertyId.property_Change_Relation_Text);
export const LINKS = String(PropertyId.property_Change_Topic_link);
export const TEXTS: ReadonlySet<string> = new Set([TEXT, LABEL]);
export const WORDS: ReadonlySet<string> = new Set([...TEXTS, NOTE, LINKS]);

export const isWords = ({ aspect }: ValueKey): boolean => WORDS.has(aspect);

export const isWordsOrList = (valueKey: ValueKey): boolean => isWords(valueKey) || isList(valueKey);

interface MergedWords {
  /** Notes and lists that hold what both have written. */
  readonly joined: ValueDraft[];
  /** Texts that were replaced, and stand nowhere any more: their writers have to be told. */
  readonly replacedTexts: string[];
  readonly lineConflicts?: readonly LineConflict[];
}

/**
 * The rule for two people who have changed the same words without knowing of each other: notes and lists hold what both have
 * written, but of a short text only one can stay. `before` was there when both began.
 */
export function mergeWords(
  valueKey: ValueKey,
  staying: TextWithChanges,
  others: readonly TextWithChanges[],
  before?: string,
): MergedWords {
  if (valueKey.aspect === NOTE) return { ...joinNotes(valueKey, staying, others, before), replacedTexts: [] };
  if (isList(valueKey)) {
    const list = mergeLists(valueKey, staying, others, before);
    return { joined: list ? [list] : [], replacedTexts: [] };
  }
  const { text: present = '' } = staying;
  const replaced = others.map(({ text = '' }) => text).filter((text) => text !== '' && text !== present);
  return { joined: [], replacedTexts: TEXTS.has(valueKey.aspect) ? replaced : [] };
}

interface ArrivedWords extends Omit<MergedWords, 'replacedTexts'> {
  /** Texts of this page that others have replaced. */
  readonly ownTextsReplaced: string[];
  /** Replaced texts of others, whose writers may have left before they heard of it. */
  readonly othersTextsReplaced: string[];
}

/**
 * Applies `mergeWords` when a value has arrived. A page does so for its own words, and for those of the same person on a page
 * that has closed. Both writers' pages do it, since one of them may have left; when both have left, all other pages do.
 */
export function mergeArrivedWords(
  values: SharedValues,
  participants: Participants,
  valueKey: ValueKey,
  rivals: readonly (SharedValue | undefined)[],
): ArrivedWords {
  const now = values.get(valueKey);
  const { page } = participants;
  const isMine = now?.page === page;
  const hasWriterLeft = now !== undefined && !isMine && !participants.whoIs(now.page);
  const isOwn = (other: SharedValue) =>
    other.page === page || (personOn(other.page) === personOn(page) && !participants.whoIs(other.page));
  const isConcerned = (other: SharedValue) =>
    // An undo has restored this text, so nobody has just written it.
    !(other.isBack && !isList(valueKey)) &&
    (isOwn(other) || isMine || (hasWriterLeft && !participants.whoIs(other.page)));
  const concerned = rivals.filter((other) => other !== undefined).filter(isConcerned);
  const { replacedTexts, ...merged } = mergeWords(valueKey, now ?? {}, concerned);
  const own = new Set(concerned.filter(isOwn).map(({ text }) => text));
  return {
    ...merged,
    ownTextsReplaced: isMine ? [] : replacedTexts.filter((text) => own.has(text)),
    othersTextsReplaced: replacedTexts.filter((text) => !own.has(text)),
  };
}

/** The text of somebody else that `draft` replaces unread: the user here had only `seen` the text before it. */
export function unseenText(
  values: SharedValues,
  page: string,
  draft: ValueDraft,
  seen: string | undefined,
): string | undefined {
  const now = values.get(draft);
  // A text that an undo has restored was not just written by anybody.
  const isUnseen = seen !== undefined && now?.page !== page && now?.text !== seen && !now?.isBack;
  return isUnseen && now?.text !== draft.content.text ? now?.text : undefined;
}

/** In milliseconds. Whoever deletes a text that is younger can hardly have read it. */
const TIME_TO_READ = 3000;

/**
 * Words that were written on deleted items so late that whoever deleted them can hardly have read them. Notes are HTML. Only the
 * page of their writer gets them, or the one that has deleted them when the writer has left.
 */
export function unreadWords(
  values: SharedValues,
  participants: Participants,
  items: readonly Guid[],
): ReadonlyMap<Guid, readonly string[]> {
  const unread = items.map((id) => [id, unreadOn(values, participants, id)] as const);
  return new Map(unread.filter(([, words]) => words.length > 0));
}

function unreadOn(values: SharedValues, participants: Participants, id: Guid): string[] {
  const { page } = participants;
  const deletion = values.get({ id, aspect: ASPECT.record });
  if (!deletion || deletion.text !== undefined) return [];
  const isReportedHere = (writer: string) =>
    deletion.page === page
      ? personOn(writer) !== personOn(page) && !participants.whoIs(writer)
      : writer === page;
  const links = values.get({ id, aspect: LINKS })?.text;
  return (
    wordsOn(values, id)
      .filter((words) => isReportedHere(words.page) && deletion.time - words.time < TIME_TO_READ)
      // Automatic names of topics were not written by anybody.
      .flatMap(({ text, isAuto }) => (isAuto ? [] : text || []))
      .flatMap((text) => (text === links ? splitLinks(text).map(({ address }) => address) : text))
  );
}

/** What was written on an item, the last first. */
export function wordsOn(values: SharedValues, id: Guid): SharedValue[] {
  const words = [...WORDS].map((aspect) => values.get({ id, aspect }));
  return words.filter((value) => value !== undefined).sort((a, b) => b.time - a.time);
}

export const lastWordsOn = (values: SharedValues, id: Guid): SharedValue | undefined =>
  wordsOn(values, id)[0];
