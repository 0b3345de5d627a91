/**
 * An open map that is edited together with others: tells them of each step, and takes over what they have done. How
 * values travel is the connection's matter.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { isAboutPlaces, lastUserAction } from '../../model/properties/edits.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import type { TRMain } from '../changeRecords.ts';
import type { SharingChannel } from '../channel.ts';
import { type IsInHand, MapBringer } from './bringMap.ts';
import { type Draft, readItems, readPictures, readSteps } from './readStep.ts';
import { ASPECT, keyOf, type SharedValue, SharedValues, type Thing, textOfValue } from './values.ts';
import { isHandle } from './writeProperty.ts';

export interface Others {
  /** Names this page among all that have the map open. */
  readonly page: string;
  /** Others are in the map, or have changed it since it was saved last. */
  readonly isOngoing: boolean;
  /** Hands on what has changed here, as texts by key, in one piece. */
  send(values: ReadonlyMap<string, string>): void;
  /** Milliseconds since 1970. */
  now(): number;
  /** Who works on a page; nothing for one that has left. */
  whoIs(page: string): { readonly name: string; readonly color: string } | undefined;
}

export interface Hand {
  /** Something is being dragged: what others do has to wait. */
  isBusy(): boolean;
  readonly holds: IsInHand;
}

const NO_HAND: Hand = { isBusy: () => false, holds: () => false };

export class SharedMap implements SharingChannel {
  readonly #values = new SharedValues();
  readonly #bringer: MapBringer;
  /** One's own steps that have not been told yet. */
  #changes: NotedChanges[] = [];
  #records: TRMain[] = [];
  readonly #ignore: () => void;
  /** What others have changed, and the map does not show yet. */
  #arrived: Thing[] = [];

  constructor(
    private readonly map: PMapDocument,
    private readonly others: Others,
    private readonly hand: Hand = NO_HAND,
  ) {
    this.#bringer = new MapBringer(map, this.#values, (item) => this.hand.holds(item));
    this.#ignore = map.journal.onChange((changes) => {
      if (changes.cause === 'others') return;
      this.#changes.push(changes);
      // An undo tells its records later.
      if (this.#records.length > 0) this.tell();
    });
  }

  get isOngoing(): boolean {
    return this.others.isOngoing;
  }

  /** The history has closed a step, or a group of steps. */
  send(edits: TRMain | readonly TRMain[]): void {
    this.#records.push(...('actions' in edits ? [edits] : edits));
    // The journal tells of the step when it is over.
    if (!this.map.journal.notes) this.tell();
  }

  clearAfterSave(onCleared?: () => void): void {
    onCleared?.();
  }

  /** Tells the others what has changed here, and all about the items that are to come back. */
  tell(back: readonly GuidD[] = []): void {
    const [changes, records] = [this.#changes, this.#records];
    this.#changes = [];
    this.#records = [];
    const { map } = this;
    const drafts = readSteps(map, { changes, records });
    drafts.push(...readPictures(map, (id) => this.#bringer.isKnown(id)));
    drafts.push(...readItems(map, [...back, ...this.#revivedBy(drafts)]));
    const kind = records.at(-1)?.mainName ?? changes.at(-1)?.kind ?? 0;
    const isWayBack = changes.some(({ cause }) => cause !== 'edit');
    const written = new Map<string, string>();
    const stale: Thing[] = [];
    for (const draft of drafts) {
      const before = this.#values.get(draft);
      // What somebody else has changed since stays theirs. Recorded views come and go beside theirs.
      const isOwn = !before || before.page === this.others.page || draft.aspect === ASPECT.views;
      if (isWayBack && !isOwn) stale.push(draft);
      else if (!before || !isSame(before, draft)) {
        const value = this.#sign(draft, kind);
        this.#values.put(draft, value);
        written.set(keyOf(draft), textOfValue(value));
      }
    }
    if (written.size > 0) this.others.send(written);
    // Also here: an item that has come back gets all its values.
    const items = drafts.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id);
    const others = drafts.filter(({ aspect }) => !isFinalOnce(aspect));
    const things = [...stale, ...others, ...items.flatMap((id) => this.#values.aspectsOf(id))];
    this.#bring(
      things,
      kind,
      changes.flatMap(({ parents }) => [...parents.keys()]),
      changes.some(({ notes }) => notes.lists.size > 0),
    );
  }

  /** Somebody has deleted an item while one worked on it here: that brings it back. */
  #revivedBy(drafts: readonly Draft[]): GuidD[] {
    const worked = drafts.filter(({ aspect }) => aspect !== ASPECT.at && aspect !== ASPECT.is);
    const isGone = (id: GuidD) => this.#values.get({ id, aspect: ASPECT.is })?.text === undefined;
    const isDeleted = (id: GuidD) => this.#values.get({ id, aspect: ASPECT.is }) !== undefined && isGone(id);
    return worked.map(({ id }) => id).filter((id) => isDeleted(id) && this.#bringer.find(id) !== null);
  }

  #sign(draft: Draft, kind: number): SharedValue {
    const { page } = this.others;
    const time = this.#values.nextTime(this.others.now());
    const made = HAS_AGE.has(draft.aspect) ? (this.#values.get(draft)?.made ?? time) : undefined;
    return { time, page, kind, made, ...draft.content };
  }

  /** Takes over values of others, as texts by key. What cannot be read changes nothing. */
  receive(values: Iterable<readonly [string, unknown]>): void {
    for (const [key, text] of values) {
      const thing = this.#values.read(key, text);
      if (thing) this.#arrived.push(thing);
    }
    this.showArrived();
  }

  /** Something that others have changed does not show yet, since one works on it here. */
  get isWaiting(): boolean {
    return this.#arrived.length > 0 || this.#bringer.late.length > 0;
  }

  /** Shows what others have changed. To be called again later as long as something waits. */
  showArrived(): void {
    if (this.hand.isBusy() || !this.isWaiting) return;
    const arrived = this.#arrived;
    this.#arrived = [];
    const kinds = arrived.map((thing) => this.#values.get(thing)?.kind ?? 0);
    this.#bring(arrived, kinds[0] ?? 0);
    this.#stamp(arrived);
  }

  /** What others have changed cannot show, since something is being dragged. */
  get isHeldUp(): boolean {
    return this.#arrived.length > 0 && this.hand.isBusy();
  }

  /** To be called before the map is stored: it then is as everybody else would store it. */
  settle(): void {
    this.showArrived();
    // What others have deleted while one works on it here stays for everybody.
    this.tell(this.#bringer.late);
    this.map.journal.during(0, 'others', () => this.#bringer.placeTopics());
  }

  /** The map is not shared any more. */
  close(): void {
    this.#ignore();
  }

  /** Others start from this record, which the map has just been stored as. */
  takeOver(stored: DMapDocument): void {
    this.map.journal.during(0, 'others', () => this.#bringer.takeOver(stored));
  }

  /** Says once more what one has written in another room, as if it were changed now. */
  repeat(written: ReadonlyMap<string, string>): void {
    const again = new Map<string, string>();
    const things: Thing[] = [];
    for (const [key, text] of written) {
      const thing = this.#values.read(key, text);
      const value = thing && this.#values.get(thing);
      if (!value) continue;
      const repeated = { ...value, page: this.others.page, time: this.#values.nextTime(this.others.now()) };
      this.#values.put(thing, repeated);
      again.set(key, textOfValue(repeated));
      things.push(thing);
    }
    if (again.size > 0) this.others.send(again);
    this.#bring(things, 0);
  }

  #bring(things: readonly Thing[], kind: number, moved?: readonly PTopic[], reordered?: boolean): void {
    this.map.journal.during(kind, 'others', () => this.#bringer.bring(things, moved, reordered));
  }

  /** Lets each item show who has just changed it, and how. */
  #stamp(things: readonly Thing[]): void {
    const last = new Map<GuidD, SharedValue>();
    for (const thing of things) {
      const value = this.#values.get(thing);
      if (value && thing.aspect === ASPECT.at && !isAboutPlaces(value.kind)) continue;
      if (value && value.time >= (last.get(thing.id)?.time ?? 0)) last.set(thing.id, value);
    }
    for (const [id, { page, kind }] of last) {
      const user = this.others.whoIs(page);
      const item = this.#bringer.find(id);
      if (!user || !item) continue;
      item.lastUser = user.name;
      item.lastUserColor = user.color;
      item.lastUserAction = lastUserAction(kind);
    }
  }
}

/** Items and pictures stand in the order in which they were made. */
const HAS_AGE: ReadonlySet<string> = new Set([ASPECT.is, ASPECT.icon, ASPECT.image]);

/** Most properties are as everybody will have them; of handles others only know the rounded place. */
const isFinalOnce = (aspect: string) => Number(aspect) > 0 && !isHandle(Number(aspect));

const isSame = ({ text, isAuto = false }: SharedValue, { content }: Draft) =>
  text === content.text && isAuto === (content.isAuto ?? false);
