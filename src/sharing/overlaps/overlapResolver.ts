/**
 * Decides which page makes room when people have put topics on each other without knowing it, at the same moment or while a
 * connection was broken. For each two topics it must be one page only, or several would answer each other for ever.
 */
import type { Guid } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { sideOf } from '../../model/live/placement/siblingOrder.ts';
import { ancestorsOf, branchWithCallouts } from '../../model/live/walks.ts';
import { movesTopics, PropertyId } from '../../model/properties/edits.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import type { Outgoing } from '../outgoing/outgoing.ts';
import { endsOfLine, wayToLine } from '../places/lines.ts';
import type { IsInHand, Session } from '../sharingPorts.ts';
import type { FormerPlace } from '../undo/placeHistory.ts';
import {
  ASPECT,
  isPlace,
  NOT_BY_USER,
  placeKeyOf,
  type SharedValue,
  type SharedValues,
  type ValueKey,
} from '../values.ts';
import { centeredBeside, closedIn } from './columns.ts';
import { followLines } from './followLines.ts';
import { idsOf } from './placed.ts';
import {
  type ChangedTopics,
  type ColumnsBefore,
  type IsMine,
  type Pair,
  separateTopics,
} from './separateTopics.ts';
import { UnconfirmedTopics } from './unconfirmedTopics.ts';

type Ids = ReadonlySet<Guid>;

/** Besides its place, these move or show what hangs on a topic. */
const MOVES_BRANCH: ReadonlySet<string> = new Set([
  ASPECT.parent,
  String(PropertyId.property_Change_Topic_IsCollapsed),
]);

/** How often a page moves the same topic aside. Several pages may never agree on a place for it, and have to stop. */
const MAX_ANSWERS = 8;

interface OverlapParts {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly updater: MapUpdater;
  readonly outgoing: Outgoing;
  readonly session: Session;
  readonly isInHand: IsInHand;
}

export class OverlapResolver {
  /** Topics that were placed here, and that others may not have known when they placed theirs. */
  readonly #unconfirmed = new UnconfirmedTopics();
  /** The topics that this page has moved aside. */
  readonly #movedAside = new Set<Guid>();
  /** Topics in `#unconfirmed` that this page has only moved aside, and that no step of its user has placed. */
  readonly #movedByProgramOnly = new Set<Guid>();
  /** How often this page has moved a topic aside since its user's last step with it. */
  readonly #timesMovedAside = new Map<Guid, number>();
  /**
   * The items that others have changed since the map was opened. They stay here when own steps change them later, as the undo of
   * such steps knows nothing of the others.
   */
  readonly #touched = new Set<Guid>();
  /** Those of them that others have moved or unfolded, with all that hangs on them. */
  readonly #touchedBranches = new Set<Guid>();

  constructor(private readonly parts: OverlapParts) {}

  /** Called when a step of this page has placed these topics, or made them visible. */
  notePlaced(placed: Ids): void {
    this.#unconfirmed.note(placed);
    for (const id of placed)
      for (const notes of [this.#movedByProgramOnly, this.#timesMovedAside]) notes.delete(id);
  }

  noteTouched(valueKey: ValueKey): void {
    this.#touched.add(valueKey.id);
    const isMoved = isPlace(valueKey) && movesTopics(this.parts.values.get(valueKey)?.kind ?? NOT_BY_USER);
    if (isMoved || MOVES_BRANCH.has(valueKey.aspect)) this.#touchedBranches.add(valueKey.id);
  }

  forgetTouched(): void {
    for (const ids of [this.#touched, this.#touchedBranches]) ids.clear();
  }

  /** Called when everything is about to be exchanged with the others. Returns a function to call when that is done. */
  beginExchange(): () => void {
    return this.#unconfirmed.beginExchange(this.parts.map);
  }

  /** How the columns stand that others have changed. Has to be called before the map shows these changes. */
  columnsBefore(arrived: readonly ValueKey[]): ColumnsBefore {
    const parents = arrived
      .map(({ id }) => this.parts.map.getTopic(this.parts.updater.parentOf(id)))
      .filter(isTopic);
    const centered = centeredBeside(parents);
    return { centered, closed: closedIn(centered) };
  }

  /** Makes room after the map has shown what others have changed. `placed` are the topics that they have placed. */
  afterArrival(placed: Ids, before: ColumnsBefore): void {
    this.#unconfirmed.note(this.#topicsToFindRoomFor(placed));
    const { ids } = this.#unconfirmed;
    const often = [...this.#timesMovedAside].filter(([, times]) => times >= MAX_ANSWERS).map(([id]) => id);
    const givenUp = new Set(this.parts.map.getTopics(often));
    const isMine = (pair: Pair, isOnlyUneven: boolean) => {
      if (pair.some((topic) => givenUp.has(topic))) return false;
      // Where a text has more lines on one page than on another, its column is never centred on both.
      if (!isOnlyUneven && pair.some(({ id }) => ids.has(id) && !this.#movedByProgramOnly.has(id)))
        return true;
      return this.#mustThisPageMove(pair) ?? pair.some(({ id }) => ids.has(id));
    };
    const closed = new Set(before.closed);
    for (const topic of givenUp) for (const sibling of sideOf(topic)) closed.delete(sibling);
    const mine = new Set([...ids, ...this.#movedAside]);
    this.separate({ mine, theirs: placed }, isMine, { ...before, closed });
  }

  /**
   * Makes room for topics that have come back, by an undo or redo or after a deletion: others may have put theirs there. Returns where
   * all that has moved aside stood before.
   */
  afterUndoOrRedo(placed: Ids): readonly FormerPlace[] {
    if (placed.size === 0) return [];
    const branches = this.parts.map.getTopics([...this.#touchedBranches]).flatMap(branchWithCallouts);
    const theirs = new Set([...this.#touched, ...idsOf(branches), ...this.#movedAside]);
    return this.separate({ mine: placed, theirs });
  }

  /** Moves topics apart that lie on each other, and sends the new places. This is no step that can be undone. */
  separate(changed: ChangedTopics, isMine?: IsMine, before?: ColumnsBefore): readonly FormerPlace[] {
    const { map, session, isInHand } = this.parts;
    // A dropped branch lies where the rings ask about it. Room is made for it when they are answered.
    const dropped = idsOf(map.overlays.draggedTopics);
    const withoutDropped = (ids: Ids) => new Set([...ids].filter((id) => !dropped.has(id)));
    const [mine, theirs] = [withoutDropped(changed.mine), withoutDropped(changed.theirs)];
    // Deletions of others place no topics, but may leave a gap in a column.
    const isAlone = theirs.size === 0 && !before?.closed?.size;
    if (session.readOnly || mine.size === 0 || isAlone) return [];
    const isPlacedByHand = (topic: Topic) => dropped.has(topic.id) || this.isPlacedByHand(topic.id);
    const inSharedOrder = (column: readonly Topic[]) => this.parts.updater.inSharedOrder(column);
    const work = () =>
      separateTopics(
        map,
        { mine, theirs },
        {
          isPlacedByHand,
          isInHand,
          inSharedOrder,
          ...(isMine && { isMine }),
          ...before,
        },
      );
    return this.moveAndSend(work, true);
  }

  /** Sends the new places of the topics that `work` moves and returns, maybe with the places where they belong. Returns the former ones. */
  moveAndSend(work: () => ReadonlySet<Topic>, hasHomes = false): readonly FormerPlace[] {
    const moved = this.parts.map.journal.record(NOT_BY_USER, 'sync', work);
    if (moved.size === 0) return [];
    const [ids, unconfirmedTopics] = [idsOf(moved), this.#unconfirmed.ids];
    for (const id of ids) {
      if (!unconfirmedTopics.has(id)) this.#movedByProgramOnly.add(id);
      this.#movedAside.add(id);
      this.#timesMovedAside.set(id, (this.#timesMovedAside.get(id) ?? 0) + 1);
    }
    this.#unconfirmed.note(ids);
    const former: FormerPlace[] = [];
    const places = this.parts.updater.places.readUnsent(moved).map((draft) => {
      const text = this.parts.updater.places.textBeside(draft.id, draft.parent);
      former.push({ place: draft, text });
      // `home` is the place without this move. The undo of the step that has made the move necessary restores it.
      const home = hasHomes ? (this.parts.values.get(draft)?.home ?? text) : undefined;
      return { ...draft, content: { ...draft.content, home } };
    });
    // The place of a topic whose parent is missing follows from others. It is written first, or the topic would move with those.
    const orphans = this.parts.updater.places.readShown(this.parts.updater.orphans);
    // Other pages leave it to the writer of a place to make room there.
    for (const draft of orphans)
      if (this.parts.values.get(draft)?.text !== draft.content.text) this.#movedAside.add(draft.id);
    this.parts.outgoing.write(orphans, NOT_BY_USER);
    this.parts.outgoing.write(places, NOT_BY_USER);
    this.parts.updater.update(NOT_BY_USER, places, { moved });
    // The column may be in another order now than either of them has given it.
    const columns = new Set(Array.from(moved, ({ parentTopic }) => parentTopic?.children));
    this.parts.outgoing.write(this.parts.updater.unsentOrders(columns), NOT_BY_USER);
    return former;
  }

  /**
   * Brings back to their lines the callouts that have stayed behind. Looks only at those that `changed` concerns: other lines may be
   * elsewhere just because pictures have loaded on this page, and not yet on all. Returns where all that has moved stood before.
   */
  followLines(changed: readonly ValueKey[]): readonly FormerPlace[] {
    const { map, session } = this.parts;
    if (session.readOnly) return [];
    const isMove = (valueKey: ValueKey) => isPlace(valueKey) || valueKey.aspect === ASPECT.parent;
    const moved = new Set(changed.filter(isMove).map(({ id }) => id));
    const callouts = [...map.boundaries, ...map.relationships].flatMap((line) => line.callouts);
    const ways = new Map(
      callouts.flatMap((callout) => {
        const { lineAt } = this.#sharedPlaceOf(callout.id) ?? {};
        const way = lineAt && this.#mustFollowHere(callout, moved) ? wayToLine(callout, lineAt) : undefined;
        return way ? [[callout, way] as const] : [];
      }),
    );
    return ways.size > 0 ? this.moveAndSend(() => followLines(ways)) : [];
  }

  /** The page that has moved the line brings the callout there, or that of the callout if the first one has left. */
  #mustFollowHere(callout: Topic, moved: Ids): boolean {
    const { map, session, isInHand } = this.parts;
    const ends = endsOfLine(callout);
    if (![callout, ...ends, ...ends.flatMap(ancestorsOf)].some(({ id }) => moved.has(id))) return false;
    const isHeld = (topic: Topic) => isInHand(topic) || map.overlays.draggedTopics.has(topic);
    if ([callout, ...ends].some(isHeld)) return false;
    const moves = ends.map((end) => this.#lastMoveOf(end)).sort((a, b) => (b?.time ?? 0) - (a?.time ?? 0));
    const pages = [moves[0], this.#sharedPlaceOf(callout.id)].flatMap((move) => move?.page ?? []);
    return pages.find((page) => page === session.page || session.whoIs(page)) === session.page;
  }

  /** Somebody has put the topic there by hand. One that was only hung on another topic got its place there from the program. */
  isPlacedByHand(id: Guid): boolean {
    return movesTopics(this.#sharedPlaceOf(id)?.kind ?? NOT_BY_USER);
  }

  #sharedPlaceOf(id: Guid): SharedValue | undefined {
    const topic = this.parts.map.getTopic(id);
    return topic ? this.parts.values.get(placeKeyOf(topic)) : undefined;
  }

  /** Of what others have just placed, the topics for which this page has to find room. */
  #topicsToFindRoomFor(placed: Ids): Ids {
    const { ids } = this.#unconfirmed;
    // Others have hung it on a topic that was deleted here: so it floats, and is larger.
    const isParentDeletedHere = (id: Guid) => {
      const parent = this.parts.values.get({ id: this.parts.updater.parentOf(id), aspect: ASPECT.record });
      return parent?.text === undefined && parent?.page === this.parts.session.page;
    };
    // Others have changed it without knowing that this page had moved it aside.
    const isAside = (id: Guid) => this.#movedAside.has(id) && !this.isPlacedByHand(id);
    // It hangs on a branch that was moved here, which others did not know.
    const isAlong = (id: Guid) => {
      const topic = this.parts.map.getTopic(id);
      return topic !== null && ancestorsOf(topic).some(({ id }) => ids.has(id));
    };
    // Others have folded its branch, which is still unfolded here: only this page sees which topics lie on each other.
    const isUnfolded = (id: Guid) => {
      const topic = this.parts.map.getTopic(id);
      return topic?.isVisible === true && ancestorsOf(topic).some(({ isUnfoldedHere }) => isUnfoldedHere);
    };
    return new Set(
      [...placed].filter((id) => isParentDeletedHere(id) || isAside(id) || isAlong(id) || isUnfolded(id)),
    );
  }

  /**
   * Several pages may have moved the same two topics aside at the same time, each to another place. Then the page whose name
   * comes first makes room again. Returns undefined when that is not what has happened.
   */
  #mustThisPageMove(pair: Pair): boolean | undefined {
    const moves = pair.map((topic) => this.#lastMoveOf(topic));
    if (!moves.every((move) => move?.kind === NOT_BY_USER)) return undefined;
    const { page } = this.parts.session;
    return moves.every((move) => !move || move.page >= page || !this.parts.session.whoIs(move.page));
  }

  /** The last place that was sent for the topic, or for one above it, with which it moves along. */
  #lastMoveOf(topic: Topic): SharedValue | undefined {
    const moves = [topic, ...ancestorsOf(topic)].map(({ id }) => this.#sharedPlaceOf(id));
    return moves.reduce((last, move) => ((move?.time ?? 0) > (last?.time ?? 0) ? move : last));
  }
}
