/**
 * Collects the steps made on this page, and reads what to send of them: the present values of everything that a step has changed.
 * Of an undo or redo, `planUndo` leaves some to others.
 */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Guid } from '../../foundation/guid.ts';
import { type EditAction, type EditRecord, isMethod, isProperty } from '../../history/changeRecords.ts';
import type { Deletions } from '../../history/channel.ts';
import { isAlive, isMapItem, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { ancestorsOf, dependentsOf, preOrder } from '../../model/live/walks.ts';
import { movesOrReparents, movesTopics } from '../../model/properties/edits.ts';
import { applyStepToList, isList } from '../conflicts/lists.ts';
import { TEXTS } from '../conflicts/words.ts';
import { neededFor, needsItem } from '../deletedInUse/needed.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import { idsOf } from '../overlaps/placed.ts';
import { readOffset } from '../places/offsets.ts';
import type { PlaceDraft } from '../places/topicPlaces.ts';
import {
  type CollectedStep,
  readItems,
  readPictures,
  readProperties,
  readStep,
  type ValueDraft,
} from '../readStep.ts';
import type { Session } from '../sharingPorts.ts';
import { isOthersWork } from '../undo/keptByUndo.ts';
import type { PlaceChange, PlaceHistory } from '../undo/placeHistory.ts';
import type { FollowUp } from '../undo/placesAfterUndo.ts';
import { planUndo } from '../undo/planUndo.ts';
import {
  ASPECT,
  deletionKnew,
  MAP_ID,
  NOT_BY_USER,
  placeKeyOf,
  type SharedValues,
  textOfKey,
  type ValueKey,
} from '../values.ts';
import { dropAmongOthers } from './dropAmongOthers.ts';
import { listOfReplaced, readReplaced } from './replaced.ts';

/** A collected step, when it is decided what of it is sent. */
export interface OwnStep extends CollectedStep, FollowUp {
  readonly toSend: readonly ValueDraft[];
  /** Topics that may have moved. */
  readonly moved: ReadonlySet<Topic>;
  /** Topics that have got another parent. */
  readonly reparented: readonly Topic[];
  /** Items that come back although others have deleted them: somebody has worked on them here. */
  readonly revived: readonly Guid[];
}

export class OwnSteps {
  #changes: MapChange[] = [];
  #records: EditRecord[] = [];
  /** The history has reported the step, maybe without any record. */
  #isRecorded = false;
  #keptItems = new Set<MapItem>();
  #middlesBefore: Map<Relationship, MapPoint> | undefined;

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly updater: MapUpdater,
    private readonly session: Pick<Session, 'page' | 'now' | 'news'>,
    private readonly placeHistory: PlaceHistory,
  ) {}

  addChanges(changes: MapChange): void {
    this.#changes.push(changes);
  }

  addRecords(records: readonly EditRecord[]): void {
    this.#records.push(...records);
    this.#isRecorded = true;
  }

  /** Whether both have reported the step: the history does so within the edit or later, the journal when the edit is over. */
  get isComplete(): boolean {
    return this.#isRecorded && !this.map.journal.isInEdit;
  }

  /** Answers `SharingChannel.leavesToOthers`, and remembers the items that stay because of it. */
  leavesToOthers(item: MapObject, action: EditAction, deletions: Deletions): boolean {
    // The first question of an undo comes before it has changed anything.
    this.#middlesBefore ??= middlesOf(this.map.relationships);
    const isTheirs = isOthersWork(item, action, { values: this.values, page: this.session.page, deletions });
    const owner = item instanceof CustomProperty ? item.list.topic : item;
    const mustBeSent = isMethod(action) || (isProperty(action) && TEXTS.has(String(action.value?.kind)));
    if (isTheirs && mustBeSent && isMapItem(owner)) this.#keptItems.add(owner);
    return isTheirs;
  }

  /** Everything since the last call as one step. `toRevive` are deleted items that it has to bring back as well. */
  takeStep(toRevive: readonly Guid[]): OwnStep {
    const step = this.#takeCollected();
    const { changed, missingParents, ...found } = this.#readChanged(step, toRevive);
    const { map, values, placeHistory } = this;
    const parts = { map, values, placeHistory, page: this.session.page, places: this.updater.places };
    const undo = step.isUndoOrRedo ? planUndo(changed, { ...step, ...found }, parts) : undefined;
    const moved = undo ? found.moved : this.#dropAmongOthers(step, found.moved);
    const places = undo?.places ?? this.#readNewPlaces(step, moved);
    return {
      ...step,
      ...found,
      moved,
      formerPlaces: undo?.formerPlaces ?? [],
      settle: undo?.settle,
      toSend: this.#applyToLists([...(undo?.values ?? changed), ...places], step),
      leftToOthers: [...missingParents, ...(undo?.leftToOthers ?? [])],
    };
  }

  #takeCollected(): CollectedStep {
    const [changes, records, keptItems] = [this.#changes, this.#records, [...this.#keptItems]];
    this.#changes = [];
    this.#records = [];
    this.#isRecorded = false;
    this.#keptItems.clear();
    const middlesBefore = this.#middlesBefore ?? new Map();
    this.#middlesBefore = undefined;
    // Of several edits in one step, the first gives the kind: later ones may only make room.
    const kind = changes[0]?.kind ?? records[0]?.kind ?? 0;
    const isUndo = changes.some(({ cause }) => cause === 'undo');
    const made = new Set(changes.flatMap((each) => Array.from(each.created, ({ id }) => id)));
    return {
      kind,
      isUndo,
      isUndoOrRedo: isUndo || changes.some(({ cause }) => cause === 'redo'),
      changes,
      records,
      made,
      keptItems,
      middlesBefore,
    };
  }

  /** The values of everything that the step has changed, except places. */
  #readChanged({ changes, records, isUndoOrRedo }: CollectedStep, toRevive: readonly Guid[]) {
    const created = changes.flatMap((each) => [...each.created]).filter(isTopic);
    const reparented = changes.flatMap(({ parents }) => [...parents.keys()]);
    const { drafts, moved, waiting } = readStep(this.map, { changes, records });
    const hung = idsOf([...created, ...reparented, ...waiting]);
    // A topic that floats only because its parent is deleted still belongs there, so no new parent is sent.
    const isMissingParent = ({ id, aspect }: ValueDraft) => aspect === ASPECT.parent && !hung.has(id);
    const isToBeSent = (draft: ValueDraft) => !isMissingParent(draft);
    const revived = this.#revivedBy(drafts.filter(isToBeSent), toRevive, reparented);
    const changed = [
      ...drafts,
      // A created topic and its custom properties may have had other values before, such as another colour in a paste that was
      // undone: these are replaced.
      ...readProperties(
        this.map,
        created
          .flatMap((topic) => [topic, ...topic.customProperties])
          .flatMap(({ id }) => this.values.aspectsOf(id))
          .filter((valueKey) => isUndoOrRedo || this.values.get(valueKey)?.page === this.session.page),
      ),
      ...this.updater.slides.read(records),
      ...readPictures(this.map, (id) => this.updater.isKnown(id)),
      ...readItems(this.map, revived),
    ].filter(isToBeSent);
    return { changed, missingParents: drafts.filter(isMissingParent), moved, reparented, revived };
  }

  /** Lets dropped topics join the siblings that others have arranged during the drag. Returns all that may have moved. */
  #dropAmongOthers({ kind, changes }: CollectedStep, moved: ReadonlySet<Topic>): ReadonlySet<Topic> {
    if (!movesOrReparents(kind)) return moved;
    const { map, values, updater } = this;
    const { places } = updater;
    const isByHand = this.#byHandAmong(moved, kind);
    const dropped = [...moved].filter((topic) => isAlive(topic) && isByHand(topic));
    // What was dragged along has not made room, but may have been mirrored.
    const madeRoom = map
      .getTopics(places.readUnsent(moved).map(({ id }) => id))
      .filter((topic) => !isByHand(topic) && !map.overlays.draggedTopics.has(topic));
    if (dropped.length === 0 || madeRoom.length === 0) return moved;
    return new Set([
      ...moved,
      ...dropAmongOthers({ kind, changes, dropped, madeRoom }, { map, values, places }),
    ]);
  }

  /** The new places of a step's topics. Those before and after an edit are noted for its undo, with the order of siblings. */
  #readNewPlaces(
    { kind, records, changes, isUndoOrRedo }: CollectedStep,
    moved: ReadonlySet<Topic>,
  ): ValueDraft[] {
    const drafts = this.updater.places.readUnsent(moved);
    const isByHand = this.#byHandAmong(moved, kind);
    const changed = this.#placeChanges(drafts, kind, isByHand);
    const places = [...changed, ...this.#placesAbove(changed)];
    if (!isUndoOrRedo) {
      const changedSides = changed.filter(hasChangedSides).map(({ place }) => place.id);
      const orders = this.placeHistory.siblingOrders.read(changes, this.map.getTopics(changedSides));
      this.placeHistory.note(records, { places, orders });
    }
    return drafts.map((draft) => (isByHand(draft) ? draft : { ...draft, kind: NOT_BY_USER }));
  }

  /** Applies what a step has added to lists and removed from them to the shared lists, which the map may not show yet. */
  #applyToLists(
    drafts: readonly ValueDraft[],
    { changes, made }: Pick<CollectedStep, 'changes' | 'made'>,
  ): readonly ValueDraft[] {
    const lists = drafts.filter(isList);
    if (lists.length === 0) return drafts;
    const before = readReplaced(this.map, changes, lists);
    const time = this.values.nextTime(this.session.now());
    const listBefore = (draft: ValueDraft) =>
      (made.has(draft.id) ? this.#listWhenDeleted(draft) : undefined) ??
      listOfReplaced(before.get(textOfKey(draft)));
    return drafts.map((draft) =>
      applyStepToList(draft, this.values.get(draft), listBefore(draft), time, (versions) =>
        this.session.news.onLineConflicts([{ topic: draft.id, versions }]),
      ),
    );
  }

  /** What an item that comes back had in this list when it was deleted. Undefined if others have changed the list since. */
  #listWhenDeleted(list: ValueKey): string | undefined {
    const known = this.values.get(list);
    const deletion = this.values.get({ id: list.id, aspect: ASPECT.record });
    // A deletion does not tell whether it knew what a boundary encloses.
    const isKnown = known && (list.aspect === ASPECT.enclosed || deletionKnew(deletion ?? {}, known.time));
    return isKnown ? known.text : undefined;
  }

  /** The deleted items that have to come back: those that were worked on here, those in `toRevive`, and all that these need. */
  #revivedBy(drafts: readonly ValueDraft[], toRevive: readonly Guid[], reparented: readonly Topic[]): Guid[] {
    // What others have deleted with a branch stays on the part that was taken out of it here.
    const taken = new Set(idsOf(reparented));
    preOrder<MapItem>(reparented.flatMap(dependentsOf), dependentsOf, ({ id }) => {
      const parent = this.values.get({ id, aspect: ASPECT.record })?.goneWith;
      const isTakenAlong = parent !== undefined && taken.has(parent) && !taken.has(id);
      if (isTakenAlong) taken.add(id);
      return isTakenAlong;
    });
    for (const { id } of reparented) taken.delete(id);
    const worked = new Set([...taken, ...drafts.filter(needsItem).map(({ id }) => id)]);
    // Items that the step itself creates or deletes have been read already.
    for (const { id, aspect } of drafts) if (aspect === ASPECT.record) worked.delete(id);
    const items = [...worked, ...toRevive].map((id) => this.updater.find(id)).filter((item) => item !== null);
    return [...neededFor(items, this.values)].map(({ id }) => id).filter((id) => this.values.isDeleted(id));
  }

  /** The places before and after a step, for its undo. */
  #placeChanges(
    places: readonly PlaceDraft[],
    kind: number,
    isByHand: (draft: ValueDraft) => boolean,
  ): PlaceChange[] {
    const orphans = idsOf(this.updater.orphans);
    return places.map((draft) => {
      const { id, parent, aspect, content } = draft;
      // The map may show an older place: others have moved the topic during the drag, or it was deleted and is back. But one that
      // floats for want of its parent stands where that has left it, and its value on the map may be from long before.
      const known = orphans.has(id) ? undefined : this.values.get({ id, aspect })?.text;
      const before = known ?? this.updater.places.textBeside(id, parent);
      return {
        place: { id, aspect },
        before,
        after: content.text,
        isArranged: movesTopics(kind),
        isByHand: movesTopics(kind) && isByHand(draft),
      };
    });
  }

  /**
   * Where all stands that moved topics hang on, though the step has not changed it. When somebody else edits the map, it may make room
   * for these topics, and their undo has to take that back.
   */
  #placesAbove(changed: readonly PlaceChange[]): PlaceChange[] {
    const known = new Set(changed.map(({ place }) => place.id));
    const byHand = changed.filter(({ isByHand }) => isByHand).map(({ place }) => place.id);
    const above = new Set(this.map.getTopics(byHand).flatMap(ancestorsOf));
    return [...above]
      .filter(({ id }) => !known.has(id))
      .map((topic) => {
        const place = placeKeyOf(topic);
        const parent = topic.parentTopic?.id ?? MAP_ID;
        const text = this.values.get(place)?.text ?? this.updater.places.textBeside(topic.id, parent);
        return { place, before: text, after: text };
      });
  }

  /** The topics that the user has put somewhere. Others may only have made room, or have moved with their parent. */
  #byHandAmong(moved: ReadonlySet<Topic>, kind: number): (moved: { readonly id: Guid }) => boolean {
    const { draggedTopics } = this.map.overlays;
    // Without a drag, the selected topics have moved by keys.
    const byKeys = movesTopics(kind) ? [...moved].filter(({ isSelected }) => isSelected) : [];
    const taken = draggedTopics.size > 0 ? draggedTopics : new Set(byKeys);
    return ({ id }) => {
      const topic = this.map.getTopic(id);
      if (!movesOrReparents(kind) || !topic || taken.size === 0) return true;
      return taken.has(topic) && !(topic.parentTopic && taken.has(topic.parentTopic));
    };
  }
}

/** The user has taken the topic to the other side of its parent. */
const hasChangedSides = ({ isByHand = false, before, after }: PlaceChange): boolean =>
  isByHand && readOffset(before)?.isReversed !== readOffset(after)?.isReversed;

const middlesOf = (lines: readonly Relationship[]): Map<Relationship, MapPoint> =>
  new Map(
    lines.flatMap((line) =>
      line.callouts.length > 0 && line.middleBefore ? [[line, line.middleBefore]] : [],
    ),
  );
