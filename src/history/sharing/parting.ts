/**
 * People put topics on each other without knowing it: while a line was broken, or in the same moment. When it comes together,
 * a page makes room. It must be one page only for each two topics, or several would answer each other for ever.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { branchWithCallouts, topicsAbove } from '../../model/live/walks.ts';
import { isAboutPlaces } from '../../model/properties/edits.ts';
import { type Before, type IsMine, type Pair, partSides, type Sides } from './apart.ts';
import type { MapBringer } from './bringMap.ts';
import { closedIn, levelBeside } from './columns.ts';
import type { Outgoing } from './outgoing.ts';
import { idsOf } from './placed.ts';
import type { StepPlaces } from './stepPlaces.ts';
import type { IsInHand, Session } from './thisPage.ts';
import { Untold } from './untold.ts';
import { ASPECT, placeOf, type SharedValue, type SharedValues, type Thing, UNCHOSEN } from './values.ts';

type Ids = ReadonlySet<GuidD>;

/** Where several pages see no place for a topic that pleases them all, it stays after so many moves of each. */
const MOST_ANSWERS = 8;

export class Parting {
  /** What others may not know when they put something there. */
  readonly #untold = new Untold();
  /** The topics that have gone aside at the word of this page. */
  readonly #aside = new Set<GuidD>();
  /** Those of them that no step of one's own has placed since. */
  readonly #answers = new Set<GuidD>();
  /** How often this page has sent topics aside since its own last step with them. */
  readonly #sent = new Map<GuidD, number>();
  /**
   * What others have changed since the map was opened. One's own steps may have changed it since, but their undo does not know
   * of that.
   */
  readonly #touched = new Set<GuidD>();

  constructor(
    private readonly map: PMapDocument,
    private readonly values: SharedValues,
    private readonly bringer: MapBringer,
    private readonly outgoing: Outgoing,
    private readonly session: Session,
    private readonly isInHand: IsInHand,
    private readonly stepPlaces: StepPlaces,
  ) {}

  /** A step of one's own has placed these topics, or brought them to light. */
  notePlaced(placed: Ids): void {
    this.#untold.note(placed);
    for (const id of placed) for (const notes of [this.#answers, this.#sent]) notes.delete(id);
  }

  noteTouched(id: GuidD): void {
    this.#touched.add(id);
  }

  forgetTouched(): void {
    this.#touched.clear();
  }

  /** Everything is about to be exchanged with the others. The result is to be called when that is done. */
  ask(): () => void {
    return this.#untold.ask(this.map);
  }

  /** To be asked before the map shows what others have changed. */
  before(arrived: readonly Thing[]): Before {
    const hosts = arrived.map(({ id }) => this.map.getTopicByUID(this.bringer.hostOf(id))).filter(isTopic);
    const level = levelBeside(hosts);
    return { level, closed: closedIn(level) };
  }

  /** Others have placed these, and the map shows it now. */
  afterArrival(placed: Ids, before: Before): void {
    this.#untold.note(this.#leftToMe(placed));
    const { ids } = this.#untold;
    const isMine = (pair: Pair, isOnlyUneven: boolean) => {
      if (pair.some(({ guID }) => (this.#sent.get(guID) ?? 0) >= MOST_ANSWERS)) return false;
      // Where a text has more lines on one page than on another, its column is never level on both.
      if (!isOnlyUneven && pair.some(({ guID }) => ids.has(guID) && !this.#answers.has(guID))) return true;
      return this.#isAnswerMine(pair) ?? pair.some(({ guID }) => ids.has(guID));
    };
    this.part({ mine: new Set([...ids, ...this.#aside]), theirs: placed }, isMine, before);
  }

  /**
   * These have come back, by an undo or redo or after others had deleted them, to where others may have put theirs since.
   */
  afterWayBack(placed: Ids): void {
    if (placed.size === 0) return;
    const touched = Array.from(this.#touched, (id) => this.map.getTopicByUID(id)).filter(isTopic);
    // They may have brought its whole branch to light.
    const unfolded = touched.filter(({ guID: id, collapsed }) => {
      const value = this.values.get({ id, aspect: String(collapsed.field.id) });
      return !collapsed.getValue() && value && value.page !== this.session.page;
    });
    const shown = idsOf(unfolded.flatMap(branchWithCallouts));
    const theirs = new Set([...this.#touched, ...this.#aside, ...shown]);
    this.part({ mine: placed, theirs });
  }

  /** Everybody gets this. It is no step of its own. */
  part(sides: Sides, isMine?: IsMine, before?: Before): void {
    const { map, session, isInHand } = this;
    // What others have taken away is placed nowhere, but may leave a gap.
    const isAlone = sides.theirs.size === 0 && !before?.closed?.size;
    if (session.readOnly || sides.mine.size === 0 || isAlone) return;
    const isGiven = (topic: PTopic) => this.isByHand(topic.guID);
    const inToldOrder = (column: readonly PTopic[]) => this.bringer.inToldOrder(column);
    const moved = map.journal.during(UNCHOSEN, 'others', () =>
      partSides(map, sides, { isGiven, isInHand, inToldOrder, ...(isMine && { isMine }), ...before }),
    );
    if (moved.size === 0) return;
    const [ids, untold] = [idsOf(moved), this.#untold.ids];
    for (const id of ids) {
      if (!untold.has(id)) this.#answers.add(id);
      this.#aside.add(id);
      this.#sent.set(id, (this.#sent.get(id) ?? 0) + 1);
    }
    this.#untold.note(ids);
    // Whoever undoes what has caused it gives the room back.
    const places = this.bringer.places.read(moved).map((draft) => {
      const home = this.values.get(draft)?.home ?? this.bringer.places.textBeside(draft.id, draft.host);
      return { ...draft, content: { ...draft.content, home } };
    });
    for (const place of places) this.stepPlaces.noteRoom(place);
    // These would go along with what is parted from them.
    this.outgoing.write(this.bringer.places.tell(this.bringer.adrift), UNCHOSEN);
    this.outgoing.write(places, UNCHOSEN);
    this.bringer.bring(UNCHOSEN, places, { moved });
  }

  /** Somebody has put the topic there by hand. */
  isByHand(id: GuidD): boolean {
    return isAboutPlaces(this.#toldPlaceOf(id)?.kind ?? UNCHOSEN);
  }

  #toldPlaceOf(id: GuidD): SharedValue | undefined {
    const topic = this.map.getTopicByUID(id);
    return topic ? this.values.get(placeOf(topic)) : undefined;
  }

  /** Of what others have just placed, the topics for which this page has to find room. */
  #leftToMe(placed: Ids): Ids {
    const { ids } = this.#untold;
    // What others were just hanging on a topic that was deleted here floats now, and is larger.
    const isForsaken = (id: GuidD) => {
      const host = this.values.get({ id: this.bringer.hostOf(id), aspect: ASPECT.is });
      return host?.text === undefined && host?.page === this.session.page;
    };
    // Others have changed it without knowing that it has gone aside.
    const isAside = (id: GuidD) => this.#aside.has(id) && !this.isByHand(id);
    // Who has hung it there could not know where this page has taken the branch.
    const isAlong = (id: GuidD) => {
      const topic = this.map.getTopicByUID(id);
      return topic !== null && topicsAbove(topic).some(({ guID }) => ids.has(guID));
    };
    // Others have folded the branch, so only who still works in it sees what lies on each other there.
    const isOpenHere = (id: GuidD) => {
      const topic = this.map.getTopicByUID(id);
      return topic?.isVisible === true && topicsAbove(topic).some((above) => this.map.openHere.has(above));
    };
    return new Set(
      [...placed].filter((id) => isForsaken(id) || isAside(id) || isAlong(id) || isOpenHere(id)),
    );
  }

  /**
   * Several pages may have sent the same two topics aside at the same time, each to another place. Of these, the one looks
   * again whose name comes first. Nothing when that is not what has happened.
   */
  #isAnswerMine(pair: Pair): boolean | undefined {
    const moves = pair.map((topic) => this.#lastMoveOf(topic));
    if (!moves.every((move) => move?.kind === UNCHOSEN)) return undefined;
    const { page } = this.session;
    return moves.every((move) => !move || move.page >= page || !this.session.whoIs(move.page));
  }

  /** The last place that was told of the topic, or of anything that it hangs on and goes along with. */
  #lastMoveOf(topic: PTopic): SharedValue | undefined {
    const moves = [topic, ...topicsAbove(topic)].map(({ guID }) => this.#toldPlaceOf(guID));
    return moves.reduce((last, move) => ((move?.time ?? 0) > (last?.time ?? 0) ? move : last));
  }
}
