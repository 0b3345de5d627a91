/** Whoever takes a branch elsewhere means all of it, also what others are hanging on it in the same moment. */
import type { GuidD } from '../../foundation/guid.ts';
import type { MapPoint } from '../../foundation/point.ts';
import { type IMapItem, isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { Changes } from '../../model/live/journal.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { TRMainNameEnum, takesBranches } from '../../model/properties/edits.ts';
import { idsOf } from './apart.ts';
import type { MapBringer } from './bringMap.ts';
import { bringRest, type Taken } from './bringRest.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, GONE_ASIDE, readValue, type SharedValue, type SharedValues, type Thing } from './values.ts';

const placedIn = (things: readonly Thing[]): ReadonlySet<GuidD> =>
  new Set(things.filter(({ aspect }) => aspect === ASPECT.at).map(({ id }) => id));

interface Company {
  readonly page: string;
  /** Nothing for a page that has left. */
  whoIs(page: string): unknown;
}

export class TakenAlong {
  /** What was taken elsewhere here, with the middles where others may still see it and hang things on it. */
  readonly #taken = new Map<PTopic, MapPoint>();
  /** What others have hung on it there. */
  readonly #hung = new Set<GuidD>();
  /** Of that, what still stands where its parent was: they are about to bring it along. */
  readonly #coming = new Set<GuidD>();

  constructor(
    private readonly values: SharedValues,
    private readonly company: Company,
    private readonly bringer: MapBringer,
  ) {}

  #made(id: GuidD): SharedValue | undefined {
    return this.values.get({ id, aspect: ASPECT.is });
  }

  #at(id: GuidD): SharedValue | undefined {
    return this.values.get({ id, aspect: ASPECT.at });
  }

  /** A step of one's own, which others do not know yet. */
  note(drafts: readonly Draft[], kind: number): void {
    const topics = Array.from(placedIn(drafts), (id) => this.bringer.find(id)).filter(isTopic);
    for (const topic of withBranches(topics, () => kind))
      if (!this.#taken.has(topic)) this.#taken.set(topic, this.bringer.knownMiddle(topic));
  }

  isNewlyTaken(id: GuidD): boolean {
    const topic = this.bringer.find(id);
    return isTopic(topic) && this.#taken.has(topic);
  }

  /** Everything is about to be exchanged with the others. The result is to be called when that is done. */
  ask(): () => void {
    const asked = [...this.#taken.keys()];
    return () => {
      for (const topic of asked) this.#taken.delete(topic);
    };
  }

  /** What was made or placed by hand here, and whoever took its parent elsewhere had not seen, goes along. */
  followOthers(taken: Taken, arrived: readonly Thing[], untold: ReadonlySet<GuidD>): ReadonlySet<PTopic> {
    const { page } = this.company;
    const placed = placedIn(arrived.filter((thing) => this.values.get(thing)?.page !== page));
    const isLeftBehind = ({ guID: id }: PTopic, { guID: host }: PTopic) => {
      const [made, at, hostAt] = [this.#made(id), this.#at(id), this.#at(host)];
      const isUnseen = (made?.time ?? 0) > (hostAt?.known ?? Number.POSITIVE_INFINITY) || untold.has(id);
      // Here, too, the hand did not know of the other one.
      const isDragged = at?.page === page && (at.known ?? Number.POSITIVE_INFINITY) < (hostAt?.time ?? 0);
      // What this page has sent aside, without the hand knowing, would stay where the branch has been.
      const isAside = at?.page === page && at.time > (hostAt?.known ?? Number.POSITIVE_INFINITY);
      const isTaken = hostAt?.page !== page && !placed.has(id);
      return isTaken && ((made?.page === page && isUnseen) || isDragged || isAside);
    };
    // Whoever has taken the branch elsewhere has hung it there.
    const isThere = ({ guID: id }: PTopic, { guID: host }: PTopic) =>
      placed.has(id) && this.#at(id)?.page === this.#at(host)?.page;
    return bringRest(taken, isLeftBehind, isThere);
  }

  /** What others have made where they may still have seen its parent: they bring it along, unless they have left. */
  hungBy(arrived: readonly Thing[]): { readonly coming: PTopic[]; readonly forsaken: PTopic[] } {
    const made = new Set(arrived.filter(({ aspect }) => aspect === ASPECT.is).map(({ id }) => id));
    const hosts = made.size > 0 ? [...this.#taken.keys()] : [];
    const hung = hosts
      .flatMap(({ children, callouts }) => [...children, ...callouts])
      .filter(({ guID }) => made.has(guID));
    for (const { guID } of hung) this.#hung.add(guID);
    const isHere = ({ guID }: PTopic) => this.company.whoIs(this.#made(guID)?.page ?? '') !== undefined;
    const isBehind = ({ guID, box, parent }: PTopic) => {
      const start = isTopic(parent) && this.#taken.get(parent);
      const hostAt = parent && this.#at(parent.guID);
      // Whoever has moved the parent since knows the new place.
      if (!start || hostAt?.page !== this.company.page) return false;
      // Whoever made it later may know that place, too, but then it stands there.
      const isSooner = (this.#made(guID)?.time ?? 0) < hostAt.time;
      return isSooner || box.center.distanceTo(start) < box.center.distanceTo(parent.box.center);
    };
    const coming = hung.filter((topic) => isHere(topic) && isBehind(topic));
    for (const id of [...this.#coming, ...idsOf(coming)]) {
      const hasCome = this.#at(id)?.kind === GONE_ASIDE;
      if (hasCome) this.#coming.delete(id);
      else this.#coming.add(id);
    }
    return { coming, forsaken: hung.filter((topic) => !isHere(topic)) };
  }

  /** Somebody is about to bring it elsewhere. */
  isComing(topic: PTopic): boolean {
    let each: IMapItem | null = topic;
    while (isTopic(each) && !this.#coming.has(each.guID)) each = each.parent;
    return isTopic(each);
  }

  followMe(topics: readonly PTopic[]): ReadonlySet<PTopic> {
    return bringRest(this.#taken, (topic) => topics.includes(topic));
  }

  /** What others have hung on a branch since it was taken there goes back with it. */
  followBack(
    changes: readonly Changes[],
    kept: readonly Thing[],
    told: readonly Thing[],
  ): ReadonlySet<PTopic> {
    const [stays, returns] = [placedIn(kept), placedIn(told)];
    return bringRest(
      takenBack(changes),
      ({ guID: id }) => !this.#coming.has(id) && (stays.has(id) || (this.#hung.has(id) && !returns.has(id))),
    );
  }
}

/** To be asked before the map shows what has arrived. */
export function takenByOthers(map: PMapDocument, values: SharedValues, arrived: readonly Thing[]): Taken {
  const kindOf = (id: GuidD) => values.get({ id, aspect: ASPECT.at })?.kind ?? 0;
  const placed = arrived.filter(({ id, aspect }) => aspect === ASPECT.at && takesBranches(kindOf(id)));
  const topics = withBranches(placed.map(({ id }) => map.getTopicByUID(id)).filter(isTopic), kindOf);
  return new Map(topics.map((topic) => [topic, topic.box.center]));
}

/** Without those that a hand has moved together with others: then what hangs on them stays. */
function withBranches(topics: readonly PTopic[], kindOf: (id: GuidD) => number): PTopic[] {
  const moved = new Set(topics);
  const isAlone = ({ guID, children }: PTopic) =>
    kindOf(guID) === TRMainNameEnum.method_Switch_Selected_Position &&
    children.length > 0 &&
    !children.some((each) => moved.has(each));
  return topics.filter((topic) => !isAlone(topic));
}

/** What an undo or redo has taken back there, also to close a gap or to make room. */
function takenBack(changes: readonly Changes[]): Taken {
  return new Map(
    changes.flatMap(({ boxes }) => Array.from(boxes, ([topic, box]) => [topic, box.getCenter()])),
  );
}

/** Where a hand of this page has put a topic, when somebody who did not know of it has only made room with it. */
export function placesByHand(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly unknown[],
): Draft[] {
  const now = values.get(thing);
  if (!now || now.page === page || takesBranches(now.kind)) return [];
  const mine = outdone
    .map(readValue)
    .filter((value) => value !== undefined)
    .filter((value) => value.page === page && takesBranches(value.kind));
  const last = mine.sort((a, b) => b.time - a.time)[0];
  return last ? [{ ...thing, content: { text: last.text, known: last.known, yields: last.yields } }] : [];
}
