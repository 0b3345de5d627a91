/** Sends a step of this page to the others, and brings the map here to what they will see. */
import type { Guid } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { isList } from '../conflicts/lists.ts';
import { TEXTS, unreadWords, unseenText } from '../conflicts/words.ts';
import type { DeletedHere } from '../deletedInUse/deletedHere.ts';
import { goneDependencyOf } from '../deletedInUse/goneDependency.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import type { OverlapResolver } from '../overlaps/overlapResolver.ts';
import { idsOf, placedBy } from '../overlaps/placed.ts';
import { isDeletion, type ValueDraft } from '../readStep.ts';
import type { Session, UserActivity } from '../sharingPorts.ts';
import type { PlaceHistory } from '../undo/placeHistory.ts';
import { ASPECT, isHandle, NOT_BY_USER, type SharedValues, type ValueKey } from '../values.ts';
import type { Outgoing } from './outgoing.ts';
import type { OwnStep } from './ownSteps.ts';

export interface SendingParts {
  readonly session: Session;
  readonly activity: UserActivity;
  readonly values: SharedValues;
  readonly updater: MapUpdater;
  readonly outgoing: Outgoing;
  readonly overlapResolver: OverlapResolver;
  readonly deletedHere: DeletedHere;
  readonly placeHistory: PlaceHistory;
}

/**
 * Sends what the step has changed, and then what has to follow it: the order of siblings, and where deleted topics stood. After
 * that, `update` brings this map to the values, and what that has changed is sent, too. At the end, topics that have come back get
 * room, and the user is told what others have to do with the step.
 */
export function sendStep(step: OwnStep, parts: SendingParts): void {
  const { updater, deletedHere, outgoing, overlapResolver } = parts;
  const { kind, changes, moved, revived } = step;
  const own = step.toSend.map((draft) => updater.places.withHome(withUnseenText(draft, parts)));
  const drafts = [...own, ...deletedHere.waitingLines(own)];
  const lists = new Set(changes.flatMap(({ notes }) => [...notes.lists.keys()]));
  // Includes dragged topics, which had moved before the step began. Where items return, others may have closed the gap.
  overlapResolver.notePlaced(new Set([...idsOf(moved), ...revived]));
  // Comes before `write`, as it needs the items' values from before the deletion.
  deletedHere.note(drafts, step.records);

  outgoing.write(withGoneDependencies(drafts, parts), kind, changes);
  // Comes after the items: new ones get their age when written, and an order is sent only where it differs from the one by age.
  outgoing.write(updater.unsentOrders(lists), kind);
  // These places count only if they are later than the deletion.
  outgoing.write(whereDeletedStood(changes, updater), NOT_BY_USER);

  // Others leave it to this page to bring back what new and returned items hang on, even if that is gone here.
  for (const draft of drafts)
    if (draft.aspect === ASPECT.record && !isDeletion(draft)) deletedHere.noteWork(draft);

  const made = new Set(drafts.filter(({ aspect }) => aspect === ASPECT.record).map(({ id }) => id));
  // Others see the map as the values say. Where the step has left it differently here, this map follows the values, too.
  const differing = [...step.leftToOthers, ...changedHere(drafts, made, parts.values)];
  const shown = updater.update(kind, differing, { ...step, lists });
  // `update` may have changed the order after an undo: subtopics are listed as they stand, and others may have moved some.
  outgoing.write(updater.unsentOrders(lists), kind);
  // `update` has decided what these hang on: of topics that would hang on each other in a circle, one floats.
  const rehung = drafts.filter(({ id, aspect }) => aspect === ASPECT.parent && !made.has(id));
  outgoing.write(updater.places.readWhereStood(rehung.map(({ id }) => id)), NOT_BY_USER);

  const settled = step.settle ? overlapResolver.moveAndSend(step.settle) : [];
  // What comes back may lie on topics that others have put there meanwhile.
  const placed = step.isUndoOrRedo ? [...changes.flatMap((each) => [...placedBy(each)]), ...shown] : [];
  const aside = overlapResolver.afterUndoOrRedo(new Set([...placed, ...revived]));
  const followed = step.isUndoOrRedo ? overlapResolver.followLines(drafts) : [];
  const formerPlaces = [...step.formerPlaces, ...settled, ...aside, ...followed];
  if (step.isUndoOrRedo) parts.placeHistory.noteUndone(step.records, step.isUndo, formerPlaces);
  tellUser(step, drafts, parts);
}

/** A text that was typed here replaces one that arrived while the text box was open. Both writers are told. */
function withUnseenText(draft: ValueDraft, { updater, activity, session, values }: SendingParts): ValueDraft {
  const item = TEXTS.has(draft.aspect) && updater.find(draft.id);
  const unseen = item && unseenText(values, session.page, draft, activity.seenText?.(item));
  if (!unseen) return draft;
  session.news.onOthersTextReplaced(unseen);
  return { ...draft, content: { ...draft.content, isBlind: true } };
}

/** Adds to each deletion what was deleted above the item: somebody may be taking a part out of that branch at the same time. */
function withGoneDependencies(
  drafts: readonly ValueDraft[],
  { updater, deletedHere }: SendingParts,
): ValueDraft[] {
  const parentsOf = (id: Guid) => deletedHere.endsOfLine(id) ?? [updater.parentOf(id)];
  const isGone = (id: Guid) => updater.find(id) === null;
  return drafts.map((draft) =>
    isDeletion(draft)
      ? { ...draft, content: { ...draft.content, goneWith: goneDependencyOf(draft.id, parentsOf, isGone) } }
      : draft,
  );
}

function tellUser(step: OwnStep, drafts: readonly ValueDraft[], { session, values }: SendingParts): void {
  const { keptItems, leftToOthers, isUndoOrRedo } = step;
  // An undo also names items that others had deleted before.
  const isDeletedHere = (draft: ValueDraft) => isDeletion(draft) && values.get(draft)?.page === session.page;
  const deleted = drafts.filter(isDeletedHere).map(({ id }) => id);
  // Words that were deleted here just after they were written, if their writer has left and can't be told.
  const unread = unreadWords(values, session, deleted);
  if (unread.size > 0) session.news.onDeletedUnread(unread, false);

  const kept = new Set(keptItems.map(({ id }) => id));
  // Includes items that are left to others, who had brought them back before.
  const present = [...drafts, ...leftToOthers].filter(
    ({ id, aspect, content }) => aspect === ASPECT.record && content.text && !kept.has(id),
  );
  if (isUndoOrRedo) session.news.onUndeleted(present.map(({ id }) => id));
  if (keptItems.length > 0) session.news.onKept(keptItems);
}

/** Where deleted branches stood: topics that others hang on them at the same time will float there. */
function whereDeletedStood(changes: readonly MapChange[], updater: MapUpdater): ValueDraft[] {
  const deleted = idsOf(changes.flatMap((each) => [...each.deleted]).filter(isTopic));
  const topmost = [...deleted].filter((id) => !deleted.has(updater.parentOf(id)));
  return updater.places.readWhereStood(topmost);
}

/** What may look different here after the step than on other pages. */
const changedHere = (
  drafts: readonly ValueDraft[],
  made: ReadonlySet<Guid>,
  values: SharedValues,
): ValueKey[] => [
  ...drafts.filter((draft) => !isFinalOnceSet(draft)),
  ...[...made].flatMap((id) => values.aspectsOf(id)),
];

/**
 * Most properties are the same on every page once they are set. But places of handles are rounded when they are sent, and lists
 * may hold what others have added.
 */
const isFinalOnceSet = (valueKey: ValueKey) =>
  Number(valueKey.aspect) > 0 && !isHandle(Number(valueKey.aspect)) && !isList(valueKey);
