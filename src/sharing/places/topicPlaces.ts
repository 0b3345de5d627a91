/**
 * Places topics where the shared values say; where they say nothing, topics stand as when the map was opened. Also reads the new
 * places that others have to be told.
 */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import type { Guid } from '../../foundation/guid.ts';
import { boxBeside } from '../../model/live/clearance/homes.ts';
import { isAlive, isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { drawnWidth } from '../../model/live/measures/drawnWidth.ts';
import { isLeftOf } from '../../model/live/measures/growsLeft.ts';
import type { ParentLinks } from '../parents/parentLinks.ts';
import type { ValueDraft } from '../readStep.ts';
import { ASPECT, isPlace, MAP_ID, placeAspect, type SharedValue, type SharedValues } from '../values.ts';
import { textOfLine } from './lines.ts';
import {
  cornerAt,
  ORIGIN,
  offsetBetween,
  type ParentOffset,
  readCorner,
  readOffset,
  type Spot,
  spotAt,
  textOfOffset,
} from './offsets.ts';

/** A topic's offset from what it hangs on; from the origin of the map when that is no topic. */
interface ShownPlace {
  readonly parent: Guid;
  readonly offset: ParentOffset;
}

interface OpenedSpot extends ShownPlace, Spot {}

/** A place as it is sent, with the parent that it is measured from. */
export interface PlaceDraft extends ValueDraft {
  readonly parent: Guid;
}

/** Smaller distances between two places are only rounding errors, in map units. */
const ROUNDING_ERROR = 1 / 32;

/** Ends the text of a home where no lines may run. Earlier versions ignore it. */
const CLEAR_OF_LINES = ',clear';

export class TopicPlaces {
  /** Only of topics that have been placed since the map was opened. */
  readonly #placed = new Map<Guid, ShownPlace>();
  /** Where the topics stood when the map was opened. */
  readonly #opened = new Map<Guid, OpenedSpot>();

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly parentLinks: ParentLinks,
  ) {
    this.takeAsOpened();
  }

  /** Takes the present places as those of the opened map: whoever opens it from now on finds its topics there. */
  takeAsOpened(): void {
    const { topics } = this.map;
    for (const { id } of topics) {
      this.#opened.delete(id);
      this.#placed.delete(id);
    }
    const spots = new Map<Topic, OpenedSpot>();
    for (const topic of topics) spotOf(topic, spots, openedAt);
    for (const [{ id }, spot] of spots) this.#opened.set(id, spot);
  }

  #shownAt(id: Guid): ShownPlace | undefined {
    return this.#placed.get(id) ?? this.#opened.get(id);
  }

  /**
   * Moves topics to where the values say, with all that hangs on them. `changed` are topics that may have new values, `others`
   * may only have another size.
   */
  place(changed: Iterable<Topic>, others: Iterable<Topic> = []): void {
    const changedTopics = new Set(changed);
    const waiting = new Set([...changedTopics, ...others].filter(isAlive));
    for (const topic of waiting)
      if (changedTopics.has(topic) || this.#shownAt(topic.id)?.parent !== parentIdOf(topic))
        this.#placed.set(topic.id, this.#placeFromValues(topic));
    // Topics may have changed to the other side, or a replayed step has moved them without what hangs on them.
    for (const topic of [...waiting]) addBelow(topic, waiting);
    const spots = new Map<Topic, Spot>();
    // The loop also visits what is added to the set meanwhile.
    for (const topic of waiting) {
      const spot = spotOf(
        topic,
        spots,
        (each, parent) => this.#expected(each, parent) ?? spotOfBox(each, ORIGIN),
      );
      const place = cornerOf(topic, spot);
      const { x, y } = topic.box.position;
      // Compared exactly, as the map would store 599.9997 as 599.
      if (x === place.x && y === place.y) continue;
      topic.box.setPosition(place);
      addBelow(topic, waiting);
    }
    for (const topic of waiting) this.#noteHome(topic);
  }

  /** Takes over where a topic belongs that has gone aside on another page. */
  #noteHome(topic: Topic): void {
    const { homes } = this.map;
    const { text, home } = this.#sharedValue(topic.id, parentIdOf(topic)) ?? {};
    if (home === undefined || homes.of(topic)) return;
    const [at, to] = [text, home].map(readOffset);
    const wayHome = at && to && new Point(to.out - at.out, to.down - at.down);
    const isClearOfLines = home.endsWith(CLEAR_OF_LINES);
    if (wayHome)
      homes.set(topic, { place: boxBeside(topic, boxWithImage).topLeft.plus(wayHome), isClearOfLines });
  }

  /** Adds to a place where the topic belongs, if it has gone aside. */
  withHome(draft: ValueDraft): ValueDraft {
    const topic = isPlace(draft) && this.map.getTopic(draft.id);
    const at = readOffset(draft.content.text);
    const wayHome = topic && this.map.homes.wayHome(topic);
    if (!at || !wayHome || wayHome.length < 1) return draft;
    const home = textOfOffset({ ...at, out: at.out + wayHome.x, down: at.down + wayHome.y });
    const mark = this.map.homes.of(topic)?.isClearOfLines ? CLEAR_OF_LINES : '';
    return { ...draft, content: { ...draft.content, home: home + mark } };
  }

  /** Whether other pages can find the topic's place beside its present parent. */
  isKnownToOthers(topic: Topic): boolean {
    const { id } = topic;
    const parent = parentIdOf(topic);
    if (this.#sharedValue(id, parent)) return true;
    return (
      this.#initialSpot(id) !== undefined && (parent === MAP_ID || this.#initialSpot(parent) !== undefined)
    );
  }

  /** The places that others don't know yet, after these topics have moved, grown or been made. */
  readUnsent(moved: Iterable<Topic>): PlaceDraft[] {
    const drafts: PlaceDraft[] = [];
    const concerned = new Set([...moved].filter(isAlive));
    for (const topic of [...concerned]) addBelow(topic, concerned);
    const spots = new Map<Topic, Spot>();
    // Returns a topic's present spot, and notes it in `drafts` if others would see the topic elsewhere.
    const noteSpot = (topic: Topic, parent: Spot) => {
      const expected = this.#expected(topic, parent);
      if (expected && (!concerned.has(topic) || isAt(topic, expected))) return expected;
      const spot = spotOfBox(topic, parent, expected ?? this.spotOnMap(topic.id));
      const draft = placeDraft(topic.id, parentIdOf(topic), offsetBetween(parent, spot));
      drafts.push({ ...draft, content: { ...draft.content, lineAt: textOfLine(topic) } });
      return spot;
    };
    for (const topic of concerned) spotOf(topic, spots, noteSpot);
    return drafts;
  }

  /** The places of these topics as they are shown here, whether others know them or not. */
  readShown(topics: Iterable<Topic>): ValueDraft[] {
    return Array.from(topics, (topic) => {
      const shown = this.#shownAt(topic.id);
      const { parent, offset } = shown?.parent === parentIdOf(topic) ? shown : this.#placeFromValues(topic);
      return placeDraft(topic.id, parent, offset);
    });
  }

  /**
   * Where topics stand on the map, or stood last. Other pages need this if the topics have to float, or if somebody was hanging
   * others on them when they were deleted.
   */
  readWhereStood(ids: Iterable<Guid>): ValueDraft[] {
    return [...ids].flatMap((id) => {
      const spot = this.spotOnMap(id);
      const text = spot && textOfOffset(offsetBetween(ORIGIN, spot));
      return text ? [{ id, aspect: ASPECT.formerPlace, content: { text } }] : [];
    });
  }

  /** Where the map shows a topic, or has shown it last. */
  spotOnMap(id: Guid): Spot | undefined {
    const above = new Map<Guid, ParentOffset>();
    for (let each = id; each !== MAP_ID; ) {
      const shownPlace = this.#shownAt(each);
      if (!shownPlace || above.has(each)) return undefined;
      above.set(each, shownPlace.offset);
      each = shownPlace.parent;
    }
    return this.#addOffsets([...above], ORIGIN);
  }

  /** Whether a subtopic moves along when its parent gets wider or narrower. One that was placed while a picture was loading may not. */
  followsEdge({ id, parentTopic }: Topic): boolean {
    const parent = parentTopic && this.spotOnMap(parentTopic.id);
    // A reach of 0 is that of a parent whose outer edge stays, while its inner one moves.
    return Boolean(parent?.reach) && this.#shownAt(id)?.offset.reach !== undefined;
  }

  /** A topic's place beside this parent: the shown one, or the one that it would have if it hung there. */
  textBeside(id: Guid, parent: Guid): string | undefined {
    const shown = this.#shownAt(id);
    const offset = shown?.parent === parent ? shown.offset : this.#offsetBeside(id, parent);
    return offset && textOfOffset(offset);
  }

  /** Whether others have put the topic elsewhere, and the map does not show that yet. */
  isOutdated(topic: Topic): boolean {
    const [{ id }, parent] = [topic, parentIdOf(topic)];
    const text = this.#sharedValue(id, parent)?.text;
    return text !== undefined && text !== this.textBeside(id, parent);
  }

  /**
   * Notes where others have put these topics, without moving them. So `readUnsent` returns their places on the map, even if these are
   * the ones from before.
   */
  noteOthersPlaces(topics: readonly Topic[]): void {
    for (const topic of topics.filter((each) => this.isOutdated(each)))
      this.#placed.set(topic.id, this.#placeFromValues(topic));
  }

  /** The middle of a topic if it hung on this parent, and stood there as the values say. */
  centerBeside(topic: Topic, { id }: Topic): MapPoint | undefined {
    const [parent, offset] = [this.spotOnMap(id), this.#offsetBeside(topic.id, id)];
    const corner = parent && offset && cornerOf(topic, spotAt(parent, offset, drawnWidth(topic)));
    return corner && topic.box.center.plus(corner).minus(topic.box.position);
  }

  #sharedValue(id: Guid, parent: Guid): SharedValue | undefined {
    return this.values.get({ id, aspect: placeAspect(parent) });
  }

  #placeFromValues(topic: Topic): ShownPlace {
    const { id } = topic;
    const parent = parentIdOf(topic);
    const offset = parent === MAP_ID ? this.#offsetOnMap(id) : this.#offsetBeside(id, parent);
    if (offset) return { parent, offset };
    // Pages of an earlier version have sent no place for what the topic hangs on.
    const beside = this.spotOnMap(parent) ?? ORIGIN;
    return { parent, offset: offsetBetween(beside, spotOfBox(topic, beside)) };
  }

  #offsetBeside(id: Guid, parent: Guid): ParentOffset | undefined {
    const sharedOffset = readOffset(this.#sharedValue(id, parent)?.text);
    if (sharedOffset) return sharedOffset;
    const [from, to] = [parent === MAP_ID ? ORIGIN : this.#initialSpot(parent), this.#initialSpot(id)];
    return from && to && offsetBetween(from, to);
  }

  /** A topic's place while no offset was sent for it: as an earlier version sent it, or as the map was opened. */
  #initialSpot(id: Guid): Spot | undefined {
    return readCorner(this.values.get({ id, aspect: ASPECT.placeOnMap })?.text) ?? this.#opened.get(id);
  }

  /**
   * The offset from the origin of the map, for a topic that hangs on no other one. If its parent was deleted, it stays beside
   * where that stood, until somebody moves it. `formerPlace` values tell where deleted branches were.
   */
  #offsetOnMap(id: Guid): ParentOffset | undefined {
    const offsets: [Guid, ParentOffset][] = [];
    const above = new Set([id]);
    // The loop also visits what is added to the set meanwhile.
    for (const each of above) {
      const topic = this.map.getTopic(each);
      const parent = topic?.parentTopic;
      const parentId = parent?.id ?? this.parentLinks.intendedLinkOf(each).parent;
      const shared = this.#sharedValueOnMap(each);
      const isBeside = parent || (shared?.time ?? 0) < (this.#deletedAt(topic ? parentId : each) ?? 0);
      // A deleted topic may belong on one that floats beside it: `above` keeps this from going round in a circle.
      const offset =
        isBeside && parentId !== MAP_ID && !above.has(parentId)
          ? this.#offsetBeside(each, parentId)
          : undefined;
      if (!offset) break;
      offsets.push([each, offset]);
      above.add(parentId);
    }
    // Deleted topics may have hung on each other in a circle. If the last one has no place on the map, the next below that has one counts.
    for (const top of [...above].reverse()) {
      const spot = this.#spotOnMapOf(top);
      if (spot) return offsetBetween(ORIGIN, this.#addOffsets(offsets, spot));
      offsets.pop();
    }
    return undefined;
  }

  /** A topic's spot by its own place on the map, if it has one there. */
  #spotOnMapOf(id: Guid): Spot | undefined {
    const onMap = readOffset(this.#sharedValueOnMap(id)?.text);
    return onMap ? spotAt(ORIGIN, onMap, this.#widthOf(id)) : this.#initialSpot(id);
  }

  #widthOf(id: Guid): number | undefined {
    const topic = this.map.getTopic(id);
    return topic ? drawnWidth(topic) : undefined;
  }

  /** Adds up the offsets from the topmost topic down. That one is the last of them. */
  #addOffsets(offsets: readonly (readonly [Guid, ParentOffset])[], from: Spot): Spot {
    return offsets.reduceRight((spot, [id, offset]) => spotAt(spot, offset, this.#widthOf(id)), from);
  }

  /** A topic's place on the map. If it belongs on something, also the place where it stood when it was rehung or deleted. */
  #sharedValueOnMap(id: Guid): SharedValue | undefined {
    const floating = this.#sharedValue(id, MAP_ID);
    const formerPlace = this.values.get({ id, aspect: ASPECT.formerPlace });
    const { parent: parentId } = this.parentLinks.intendedLinkOf(id);
    const parent = this.map.getTopic(id)?.parent;
    // A callout that is back at its line stands where it was put there, and not where an undone paste had put it.
    const isAtLine = parent?.id === parentId && !isTopic(parent);
    if ((parentId === MAP_ID || isAtLine) && this.#deletedAt(id) === undefined) return floating;
    return (formerPlace?.time ?? 0) > (floating?.time ?? 0) ? formerPlace : floating;
  }

  /** When an item was deleted; undefined if it is there. */
  #deletedAt(id: Guid): number | undefined {
    const item = this.values.get({ id, aspect: ASPECT.record });
    return item && item.text === undefined ? item.time : undefined;
  }

  #expected(topic: Topic, parent: Spot): Spot | undefined {
    const shown = this.#shownAt(topic.id);
    return shown?.parent === parentIdOf(topic) ? spotAt(parent, shown.offset, drawnWidth(topic)) : undefined;
  }
}

/**
 * Finds a topic's spot, and before it those of all topics above. Uses loops, as trees may be too deep for recursion. `spots` are
 * those that have been found so far.
 */
function spotOf<T extends Spot>(
  topic: Topic,
  spots: Map<Topic | null, T>,
  find: (topic: Topic, parent: Spot) => T,
): Spot {
  const above: Topic[] = [];
  for (let each: Topic | null = topic; each && !spots.has(each); each = each.parentTopic) above.push(each);
  for (const each of above.reverse()) spots.set(each, find(each, spots.get(each.parentTopic) ?? ORIGIN));
  return spots.get(topic) ?? ORIGIN;
}

function addBelow({ children, callouts }: Topic, to: Set<Topic>): void {
  for (const below of [children, callouts]) for (const topic of below) to.add(topic);
}

const parentIdOf = ({ parent }: Topic): Guid => (isTopic(parent) ? parent.id : MAP_ID);

const placeDraft = (id: Guid, parent: Guid, offset: ParentOffset): PlaceDraft => ({
  id,
  parent,
  aspect: placeAspect(parent),
  content: { text: textOfOffset(offset) },
});

const cornerOf = (topic: Topic, spot: Spot) =>
  cornerAt(spot, spot.isRightEdge ? boxWithImage(topic).width : 0);

function isAt(topic: Topic, spot: Spot): boolean {
  const { x, y } = cornerOf(topic, spot).minus(topic.box.position);
  return Math.abs(x) < ROUNDING_ERROR && Math.abs(y) < ROUNDING_ERROR;
}

/** The spot of a topic by its present box on the map. `before` is the one that the values give it, or its last one. */
function spotOfBox(topic: Topic, parent: Spot, before?: Spot): Spot {
  const { left, right, top } = boxWithImage(topic);
  const width = drawnWidth(topic);
  const isLeft = standsLeft(topic, parent, before);
  const isRightEdge = isLeft && isTopic(topic.parent) && width !== undefined;
  const endsAtOuterEdge = isLeft !== isRightEdge;
  return {
    x: isRightEdge ? right : left,
    y: top,
    isLeft,
    isRightEdge,
    reach: endsAtOuterEdge ? 0 : width,
  };
}

function openedAt(topic: Topic, parent: Spot): OpenedSpot {
  const spot = spotOfBox(topic, parent);
  return { ...spot, parent: parentIdOf(topic), offset: offsetBetween(parent, spot) };
}

function standsLeft(topic: Topic, parentSpot: Spot, before: Spot | undefined): boolean {
  const { parent, isCallout, box } = topic;
  // A topic that is taken off its parent keeps its side, and so do its subtopics.
  if (!isTopic(parent)) return before?.isLeft ?? false;
  if (isCallout) return parentSpot.isLeft;
  const [{ left, right }, other] = [box.rect, parent.box.rect];
  // Subtopics keep their side when the parent has grown over them.
  const isApart = right <= other.left || left >= other.right;
  return before && !isApart ? before.isLeft : isLeftOf(box.rect, other);
}
