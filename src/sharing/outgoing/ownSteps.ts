/**
 * Collects the steps made on this page, and reads what to send of them: the present values of everything that a step has changed.
 * An undo or redo leaves alone what others have changed since.
 */
import type { Guid } from '../../foundation/guid.ts';
import { type EditAction, type EditRecord, isMethod, isProperty } from '../../history/changeRecords.ts';
import type { Deletions } from '../../history/channel.ts';
import { isAlive, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import { CustomProperty } from '../../model/live/items/customProperties.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { isMapItem } from '../../model/live/walks.ts';
import { movesOrReparents } from '../../model/properties/edits.ts';
import { applyStepToList, isList } from '../conflicts/lists.ts';
import { listOfReplaced, readReplaced } from '../conflicts/replaced.ts';
import { TEXTS } from '../conflicts/words.ts';
import { neededFor, needsItem } from '../deletedInUse/needed.ts';
import type { MapUpdater } from '../incoming/mapUpdater.ts';
import { idsOf } from '../overlaps/placed.ts';
import { restoredPlaces } from '../places/restoredPlaces.ts';
import type { PlaceDraft } from '../places/shownPlaces.ts';
import type { PlaceChange, PlaceToRestore, StepPlaces } from '../places/stepPlaces.ts';
import {
  changesParent,
  type Draft,
  isDeletion,
  readItems,
  readPictures,
  readProperties,
  readSteps,
} from '../readStep.ts';
import type { Session } from '../thisPage.ts';
import {
  ASPECT,
  deletionKnew,
  MAP_ID,
  NOT_BY_USER,
  type SharedValue,
  type SharedValues,
  textOfKey,
  type ValueKey,
} from '../values.ts';
import { isOthersWork } from './keptByUndo.ts';

export interface OwnStep {
  readonly kind: number;
  /** The step is an undo or redo. */
  readonly isUndoOrRedo: boolean;
  readonly changes: readonly NotedChanges[];
  readonly records: readonly EditRecord[];
  /** What is sent to the others. */
  readonly fresh: readonly Draft[];
  /** What others have changed since: the step is not sent there, and the map has to show their values again. */
  readonly stale: readonly Draft[];
  /** Topics that may have moved. */
  readonly moved: ReadonlySet<Topic>;
  /** Topics that have got another parent. */
  readonly reparented: readonly Topic[];
  /** Items that come back although others have deleted them: somebody has worked on them here. */
  readonly returning: readonly Guid[];
  /** Items that an undo or redo would have taken away, or given another text, had others not worked there since. */
  readonly keptItems: readonly MapItem[];
}

export class OwnSteps {
  #changes: NotedChanges[] = [];
  #records: EditRecord[] = [];
  /** The history has reported the step, maybe without any record. */
  #isRecorded = false;
  #keptItems = new Set<MapItem>();

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly updater: MapUpdater,
    private readonly session: Pick<Session, 'page' | 'now' | 'news'>,
    private readonly stepPlaces: StepPlaces,
  ) {}

  /** The journal and the history report each step one after the other. Returns false while the second report is missing. */
  addChanges(changes: NotedChanges): boolean {
    this.#changes.push(changes);
    return this.#isRecorded;
  }

  addRecords(records: readonly EditRecord[]): boolean {
    this.#records.push(...records);
    this.#isRecorded = true;
    return !this.map.journal.isInEdit;
  }

  /** Answers `SharingChannel.leavesToOthers`, and remembers the items that stay because of it. */
  leavesToOthers(item: MapObject, action: EditAction, deletions: Deletions): boolean {
    const isTheirs = isOthersWork(item, action, { values: this.values, page: this.session.page, deletions });
    const owner = item instanceof CustomProperty ? item.list.topic : item;
    const mustBeSent =
      isMethod(action) || (isProperty(action) && TEXTS.has(String(action.value?.propertyName)));
    if (isTheirs && mustBeSent && isMapItem(owner)) this.#keptItems.add(owner);
    return isTheirs;
  }

  /** Everything since the last call as one step. `returned` are deleted items that it has to bring back as well. */
  takeStep(returned: readonly Guid[]): OwnStep {
    const [changes, records] = [this.#changes, this.#records];
    this.#changes = [];
    this.#records = [];
    this.#isRecorded = false;
    const kept = [...this.#keptItems];
    this.#keptItems.clear();
    // Of several edits in one step, the first gives the kind: later ones may only make room.
    const kind = changes[0]?.kind ?? records[0]?.mainName ?? 0;
    const cause = changes.find((each) => each.cause !== 'edit')?.cause;
    const isUndoOrRedo = cause !== undefined;

    const made = changes.flatMap((each) => [...each.created]);
    const created = made.filter(isTopic);
    const hung = changes.flatMap(({ parents }) => [...parents.keys()]);
    const { drafts, moved, waiting } = readSteps(this.map, { changes, records });
    const placed = idsOf([...created, ...hung, ...waiting]);
    // A topic that floats only because its parent is deleted still belongs there, so no new parent is sent.
    const isToBeSent = ({ id, aspect }: Draft) => aspect !== ASPECT.parent || placed.has(id);
    const returning = this.#revivedBy(drafts.filter(isToBeSent), returned);
    const all = [
      ...drafts,
      // A created topic may have had other values before, such as another colour in a paste that was undone: these are replaced.
      ...readProperties(
        this.map,
        created
          .flatMap(({ id }) => this.values.aspectsOf(id))
          .filter((valueKey) => isUndoOrRedo || this.values.get(valueKey)?.page === this.session.page),
      ),
      ...this.updater.views.read(records),
      ...readPictures(this.map, (id) => this.updater.isKnown(id)),
      ...readItems(this.map, returning),
    ].filter(isToBeSent);

    const before = valuesBefore(isUndoOrRedo ? records : []);
    const madeIds = new Set(made.map(({ id }) => id));
    const isLeftOut = (draft: Draft) =>
      this.#needsNoRecord(draft, madeIds) ||
      this.#isDeletedByOthers(draft, madeIds) ||
      this.#isOthersValue(draft, before, madeIds);
    const leftOut = new Set(isUndoOrRedo ? all.filter(isLeftOut) : []);
    // The undo has made these from its own record, but the value that holds is another one.
    for (const { id, aspect } of leftOut)
      if (aspect === ASPECT.record && madeIds.has(id)) this.values.itemsToRemake.add(id);
    const isBack = isUndoOrRedo ? true : undefined;
    const changed = all
      .filter((draft) => !leftOut.has(draft))
      .map((draft) => ({ ...draft, content: { ...draft.content, isBack } }));

    const restored = isUndoOrRedo && this.stepPlaces.placesToRestore(records, cause === 'undo');
    const places = restored
      ? this.#restorePlaces(restored, { records, changes, moved })
      : { fresh: this.#readPlaces(moved, kind, isUndoOrRedo ? undefined : records, madeIds), stale: [] };
    const fresh = this.#applyToLists([...changed, ...places.fresh], changes, madeIds);
    const stale = [...drafts.filter((draft) => !isToBeSent(draft)), ...leftOut, ...places.stale];
    return {
      kind,
      isUndoOrRedo,
      changes,
      records,
      fresh,
      stale,
      moved,
      reparented: hung,
      returning,
      keptItems: kept,
    };
  }

  /** The new places of a step's topics. Of `edits`, the places before and after are noted for undo. */
  #readPlaces(
    moved: ReadonlySet<Topic>,
    kind: number,
    edits: readonly EditRecord[] | undefined,
    made: ReadonlySet<Guid>,
  ): Draft[] {
    const places = this.updater.places.readUnsent(moved);
    if (edits) this.stepPlaces.note(edits, this.#placeChanges(places, made));
    return places.map((draft) => (this.#isChosen(draft, kind) ? draft : { ...draft, kind: NOT_BY_USER }));
  }

  /** The places that an undo or redo restores. Those of topics that others have moved since are `stale`. */
  #restorePlaces(
    restored: readonly PlaceToRestore[],
    step: Pick<OwnStep, 'records' | 'changes' | 'moved'>,
  ): Pick<OwnStep, 'fresh' | 'stale'> {
    const { map, values } = this;
    const parts = { map, values, page: this.session.page, steps: this.stepPlaces };
    const { fresh, stale } = restoredPlaces(restored, step, parts);
    // A topic that floated only because its parent was deleted may come back floating, at a place that others don't know.
    const unknown = [...step.moved].filter(
      (topic) => isAlive(topic) && !this.updater.places.isKnownToOthers(topic),
    );
    return { fresh: [...fresh, ...this.updater.places.readShown(unknown)], stale };
  }

  /** Applies what a step has added to lists and removed from them to the shared lists, which the map may not show yet. */
  #applyToLists(
    fresh: readonly Draft[],
    changes: readonly NotedChanges[],
    made: ReadonlySet<Guid>,
  ): readonly Draft[] {
    const lists = fresh.filter(isList);
    if (lists.length === 0) return fresh;
    const before = readReplaced(this.map, changes, lists);
    const time = this.values.nextTime(this.session.now());
    const listBefore = (draft: Draft) =>
      (made.has(draft.id) ? this.#listWhenDeleted(draft) : undefined) ??
      listOfReplaced(before.get(textOfKey(draft)));
    return fresh.map((draft) =>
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

  /** The deleted items that have to come back: those that were worked on here, those in `returned`, and all that these need. */
  #revivedBy(drafts: readonly Draft[], returned: readonly Guid[]): Guid[] {
    const worked = new Set(drafts.filter(needsItem).map(({ id }) => id));
    // Items that the step itself creates or deletes have been read already.
    for (const { id, aspect } of drafts) if (aspect === ASPECT.record) worked.delete(id);
    const items = [...worked, ...returned].map((id) => this.updater.find(id)).filter((item) => item !== null);
    return Array.from(neededFor(items, this.values), ({ id }) => id).filter((id) =>
      this.values.isDeleted(id),
    );
  }

  /**
   * Whether an undo or redo must not write this value, as somebody else has changed it since. It may if they have undone their
   * change, so that the value is as it was `before`. Recorded views and lists are always written, as they keep what others have
   * added; but a list that comes back with its item lacks that.
   */
  #isOthersValue(
    draft: Draft,
    before: ReadonlyMap<string, string | undefined>,
    made: ReadonlySet<Guid>,
  ): boolean {
    const isMerged = draft.aspect === ASPECT.view || (isList(draft) && !made.has(draft.id));
    // `leavesToOthers` has decided before whether an item may be deleted.
    const value = !isMerged && !isDeletion(draft) && this.values.get(draft);
    if (!value) return false;
    if (value.isBack && value.text !== undefined && value.text === before.get(textOfKey(draft))) return false;
    return this.#isOthers(value);
  }

  #isOthers({ page, kind }: SharedValue): boolean {
    return page !== this.session.page || kind === NOT_BY_USER;
  }

  /** Others have deleted an item that the undo has made again, so it goes at once. Its record must not replace newer words. */
  #isDeletedByOthers({ id }: Draft, made: ReadonlySet<Guid>): boolean {
    const shared = this.values.get({ id, aspect: ASPECT.record });
    return shared !== undefined && shared.text === undefined && made.has(id) && this.#isOthers(shared);
  }

  /** An item that an undo or redo was to bring back, but that is still there: it needs no new record. */
  #needsNoRecord({ id, aspect, content }: Draft, made: ReadonlySet<Guid>): boolean {
    const isBack = aspect === ASPECT.record && content.text !== undefined;
    return isBack && !made.has(id) && !this.values.isDeleted(id) && this.map.getItem(id) !== null;
  }

  /** The places before and after a step, for its undo. */
  #placeChanges(places: readonly PlaceDraft[], made: ReadonlySet<Guid>): PlaceChange[] {
    return places.map(({ id, host, aspect, content }) => {
      // A topic that was deleted may have been shown last in a place from a paste that was undone.
      const known = made.has(id) ? this.values.get({ id, aspect })?.text : undefined;
      const before = known ?? this.updater.places.textBeside(id, host);
      return { place: { id, aspect }, before, after: content.text };
    });
  }

  /** Whether the user has put the topic there. Other topics may only have made room, or have moved with their parent. */
  #isChosen({ id }: Draft, kind: number): boolean {
    const { draggedTopics } = this.map.overlays;
    const topic = this.map.getTopic(id);
    if (!movesOrReparents(kind) || !topic) return true;
    return (
      (draggedTopics.size === 0 || draggedTopics.has(topic)) &&
      !(topic.parentTopic && draggedTopics.has(topic.parentTopic))
    );
  }
}

/** The values that an undo or redo has replaced on this map, by the records of the step. */
function valuesBefore(records: readonly EditRecord[]): ReadonlyMap<string, string | undefined> {
  const before = new Map<string, string | undefined>();
  const note = (id: Guid, aspect: string, text: string | undefined) => {
    const key = textOfKey({ id, aspect });
    if (!before.has(key)) before.set(key, text);
  };
  for (const action of records.flatMap(({ actions }) => actions)) {
    const { itemGuid: id = MAP_ID } = action;
    if (isProperty(action)) note(id, String(action.value?.propertyName), action.value?.oldValue);
    else if (isMethod(action) && changesParent(action))
      note(id, ASPECT.parent, action.values.slice(0, 2).join(';'));
  }
  return before;
}
