/** Tells the others of a step of one's own, and shows it here as they will have it. */
import type { GuidD } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import type { MapBringer } from './bringMap.ts';
import type { DeletedHere } from './deletedHere.ts';
import { isList } from './lists.ts';
import type { Outgoing } from './outgoing.ts';
import type { OwnStep } from './ownSteps.ts';
import type { Parting } from './parting.ts';
import { idsOf, placedBy } from './placed.ts';
import { type Draft, isDeletion } from './readStep.ts';
import type { Hand, Session } from './thisPage.ts';
import { ASPECT, MAP_ID, type SharedValues, type Thing, UNCHOSEN } from './values.ts';
import { TEXTS, unreadWords, unseenText } from './words.ts';
import { isHandle } from './writeProperty.ts';

export interface TellingParts {
  readonly session: Session;
  readonly hand: Hand;
  readonly values: SharedValues;
  readonly bringer: MapBringer;
  readonly outgoing: Outgoing;
  readonly parting: Parting;
  readonly deleted: DeletedHere;
}

export function tellStep(step: OwnStep, parts: TellingParts): void {
  const { bringer, deleted, outgoing, parting, session } = parts;
  const { kind, changes, moved, returning } = step;
  const own = step.fresh.map((draft) => withHost(overUnseen(draft, parts), bringer));
  const fresh = [...own, ...deleted.waitingLines(own)];
  const lists = new Set(changes.flatMap(({ changeNotes }) => [...changeNotes.lists.keys()]));
  // A hand has moved its topics before its step began. And others may have closed the gap that returning ones have left.
  parting.notePlaced(new Set([...idsOf(moved), ...returning]));
  // It asks what was known of the items before they were deleted.
  deleted.note(fresh, step.records);

  outgoing.write(fresh, kind, changes);
  tellUnread(fresh, parts);
  const kept = new Set(step.kept.map(({ guID }) => guID));
  // What others had brought back before is as they have it.
  const present = [...fresh, ...step.stale].filter(
    ({ id, aspect, content }) => aspect === ASPECT.is && content.text && !kept.has(id),
  );
  if (step.isWayBack) session.news.onUndeleted(present.map(({ id }) => id));
  // New items have their age only now, and an order is told only where it differs from that.
  outgoing.write(bringer.untoldOrders(lists), kind);
  // These places count from the deletion on, so they come after it.
  outgoing.write(whereDeletedStood(changes, bringer), UNCHOSEN);

  const made = new Set(fresh.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id));
  // Others will have the map as the values say: so does this page, where its step has left it otherwise.
  const otherwise = [...step.stale, ...otherwiseHere(fresh, made, parts.values)];
  const shown = bringer.bring(kind, otherwise, { ...step, lists });
  // An undo lists subtopics as it had found them, but now they are listed as they stand among those that others have moved.
  outgoing.write(bringer.untoldOrders(lists), kind);
  // Only now it is known where these have come to hang. In a circle, one of them will float.
  const rehung = fresh.filter(({ id, aspect }) => aspect === ASPECT.parent && !made.has(id));
  outgoing.write(bringer.places.tellWhereStood(rehung.map(({ id }) => id)), UNCHOSEN);

  // These come back to where others may have put theirs.
  const placed = step.isWayBack ? [...changes.flatMap((each) => [...placedBy(each)]), ...shown] : [];
  parting.afterWayBack(new Set([...placed, ...returning]));
  if (step.kept.length > 0) session.news.onKept(step.kept);
}

/** Whoever has written takes the place of words that came meanwhile: both writers are told. */
function overUnseen(draft: Draft, { bringer, hand, session, values }: TellingParts): Draft {
  const item = TEXTS.has(draft.aspect) && bringer.find(draft.id);
  const unseen = item && unseenText(values, session.page, draft, hand.seenText?.(item));
  if (!unseen) return draft;
  session.news.onReplaced(unseen);
  return { ...draft, content: { ...draft.content, isBlind: true } };
}

/** Others may just be taking it out of the branch that goes. */
function withHost(draft: Draft, bringer: MapBringer): Draft {
  const host = isDeletion(draft) ? bringer.hostOf(draft.id) : MAP_ID;
  return bringer.find(host) ? draft : { ...draft, content: { ...draft.content, goneWith: host } };
}

/** Whoever wrote something just now and has left cannot be told that it is gone. */
function tellUnread(fresh: readonly Draft[], { session, values }: TellingParts): void {
  // An undo also names what others had deleted before.
  const isDeletedHere = (draft: Draft) => isDeletion(draft) && values.get(draft)?.page === session.page;
  const deleted = fresh.filter(isDeletedHere).map(({ id }) => id);
  const unread = unreadWords(values, session, deleted);
  if (unread.size > 0) session.news.onDeletedUnread(unread, false);
}

/** What others are just hanging on them will float there. */
function whereDeletedStood(changes: readonly NotedChanges[], bringer: MapBringer): Draft[] {
  const deleted = idsOf(changes.flatMap((each) => [...each.deleted]).filter(isTopic));
  const topmost = [...deleted].filter((id) => !deleted.has(bringer.hostOf(id)));
  return bringer.places.tellWhereStood(topmost);
}

/** What a step may have left otherwise than others will have it. */
const otherwiseHere = (fresh: readonly Draft[], made: ReadonlySet<GuidD>, values: SharedValues): Thing[] => [
  ...fresh.filter((draft) => !isFinalOnce(draft)),
  ...[...made].flatMap((id) => values.aspectsOf(id)),
];

/**
 * Most properties are as everybody will have them; of handles others only know the rounded place, and lists may hold what others
 * have added.
 */
const isFinalOnce = (thing: Thing) =>
  Number(thing.aspect) > 0 && !isHandle(Number(thing.aspect)) && !isList(thing);
