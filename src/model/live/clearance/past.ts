import type { MapPoint, Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { ChangeNotes } from '../changeNotes.ts';
import { isTopic, type TopicParent } from '../item.ts';
import type { Boundary } from '../items/boundary.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { isLeftOf } from '../measures/growsLeft.ts';
import { branchWithCallouts } from '../walks.ts';
import { NOW, type TreeState } from './branches.ts';
import { Change } from './footprint.ts';
import { coversOthers } from './offsetToFreePlace.ts';

/** The boxes that topics had where they come from. Their centres are still arranged as they were there. */
export type FormerBoxes = ReadonlyMap<Topic, Rect>;

/** How a topic has come to a place where it was not before. */
export type Arrival =
  /** Where it was before doesn't count: it was created, or the program has found its place. */
  | 'new'
  /** The user has dragged it here, or hung it on another topic. */
  | 'moved'
  /** The first topic of a pasted branch. The rest of the branch hangs on it as before. */
  | 'pasted';

/** The map as it was before an edit, or before several that belong together. Only the first note of each thing counts. */
export class Past implements TreeState {
  /** Topics that take more or less room now, or were moved. */
  readonly changes = new Map<Topic, Change>();
  readonly #boxes = new Map<Topic, Rect>();
  readonly #parents = new Map<Topic, TopicParent | null>();
  /** Former contents of lists of subtopics, callouts and boundaries. The key is the list itself, as it is now. */
  readonly #lists = new Map<unknown, readonly unknown[]>();
  readonly #arrivals = new Map<Topic, Arrival>();
  readonly #pinned = new Set<Topic>();
  readonly #predecessors = new Map<Topic, Topic>();

  note(topic: Topic, change: Change, box?: Rect): void {
    this.changes.set(topic, Math.max(change, this.changeOf(topic)));
    if (box && this.arrivalOf(topic) !== 'new') noteFirst(this.#boxes, topic, box);
  }

  /**
   * For new topics, and for those that a command has arranged, as by sorting them: each gets rows of its own. One that was noted as
   * moved may stand beside those of others.
   */
  noteNew(topic: Topic): void {
    noteFirst(this.#arrivals, topic, 'new');
    this.note(topic, Change.changed);
  }

  /** The user has chosen this very place for the topic: it stays there, and moves nothing else. */
  pin(topic: Topic): void {
    this.#pinned.add(topic);
  }

  /** For topics that the journal calls new. Commands have noted those that were pasted, or that a user has placed. */
  noteCreated(topic: Topic): void {
    if (!this.#pinned.has(topic) && !this.changes.has(topic)) this.noteNew(topic);
  }

  noteTree({ parents, lists }: ChangeNotes): void {
    for (const [topic, parent] of parents) noteFirst(this.#parents, topic, parent);
    for (const [list, before] of lists) noteFirst(this.#lists, list, before);
  }

  /**
   * For a branch that the user has moved here, as by a drag: it stays near its neighbours, also beside their rows. `before` holds the
   * former centres of its topics.
   */
  noteMoved(topic: Topic, before: ReadonlyMap<Topic, MapPoint>): void {
    this.#noteFormerBoxes(topic, before);
    noteFirst(this.#arrivals, topic, 'moved');
  }

  /** For a floating topic that the user has put here. In free room, it stays exactly there. Else others make room. */
  notePut(topic: Topic, before: ReadonlyMap<Topic, MapPoint> = new Map()): void {
    if (coversOthers(topic)) this.noteMoved(topic, before);
    else this.note(topic, Change.none);
  }

  /** For neighbours in a column that have changed places. `before` holds the former centres of all topics in their branches. */
  noteChangedPlaces(one: Topic, other: Topic, before: ReadonlyMap<Topic, MapPoint>): void {
    for (const topic of [one, other]) this.#noteFormerBoxes(topic, before);
    const predecessor = this.predecessorOf(one);
    this.#predecessors.set(one, this.predecessorOf(other)).set(other, predecessor);
  }

  #noteFormerBoxes(topic: Topic, before: ReadonlyMap<Topic, MapPoint>): void {
    const { center } = topic.box;
    const offset = center.minus(before.get(topic) ?? center);
    for (const each of branchWithCallouts(topic)) {
      const box = boxWithImage(each);
      // Topics of a branch may move differently, since it is mirrored on the other side of its parent. Those that were attached
      // meanwhile have no former centre, and have moved as far as the topic.
      const from = before.get(each) ?? each.box.center.minus(offset);
      box.setPosition(box.topLeft.minus(each.box.center.minus(from)));
      this.note(each, each === topic ? Change.changed : Change.shown, box);
    }
  }

  /** For topics that were pasted together, with their boxes from where they were copied: texts may have another size here. */
  notePasted(formerBoxes: FormerBoxes): void {
    for (const [topic, box] of formerBoxes) {
      const { parentTopic: parent, children, callouts } = topic;
      const isBelow = parent && formerBoxes.has(parent);
      if (isBelow) this.#parents.set(topic, parent);
      else noteFirst(this.#arrivals, topic, 'pasted');
      for (const list of [children, callouts]) this.#lists.set(list, [...list]);
      this.note(topic, isBelow ? Change.shown : Change.changed, box);
    }
  }

  readonly isPinned = (topic: Topic): boolean => this.#pinned.has(topic);

  /** Undefined for a topic that was here before, and for a new one that the user has pinned: it counts as if it had been here. */
  arrivalOf(topic: Topic): Arrival | undefined {
    return this.#arrivals.get(topic);
  }

  /** The topic hangs where it hung, and was not put elsewhere. It may have been hidden. */
  readonly hasStayed = (topic: Topic): boolean =>
    !this.#arrivals.has(topic) && this.parentOf(topic) === topic.parent;

  /** The user has put the topic here, while the program has placed the new ones. */
  readonly wasPutHere = (topic: Topic): boolean => !this.hasStayed(topic) && this.arrivalOf(topic) !== 'new';

  parentOf(topic: Topic): TopicParent | null {
    const before = this.#parents.get(topic);
    return before === undefined ? topic.parent : before;
  }

  /** The topic that stood in this one's place in the column: itself, unless it has changed places with others. */
  predecessorOf(topic: Topic): Topic {
    return this.#predecessors.get(topic) ?? topic;
  }

  readonly changeOf = (topic: Topic): Change => this.changes.get(topic) ?? Change.none;

  readonly formerBox = (topic: Topic): Rect => this.#boxes.get(topic)?.getCopy() ?? boxWithImage(topic);

  /** The same for callers that take any `TreeState`. */
  readonly boxAt = this.formerBox;

  /** The former box of a topic that has only changed its size, else the present one. Callers must not change it. */
  readonly boxBeforeGrowth = (topic: Topic): Rect => {
    const before = this.#boxes.get(topic);
    return before?.topLeft.equals(topic.box.position) ? before : boxWithImage(topic);
  };

  readonly isPlacedByProgram = (topic: Topic): boolean => {
    const arrival = this.arrivalOf(topic);
    return arrival === 'new' || arrival === 'pasted';
  };

  /** The middle of the topic if it still had its former size at its present place. */
  centerOf(topic: Topic): Point {
    return Rect.at(topic.box.position, this.formerBox(topic).getSize()).getCenter();
  }

  readonly childrenOf = (parent: Topic): readonly Topic[] =>
    this.#formerList(parent, parent.children, this.#wasBeside);

  readonly calloutsOf = (parent: Topic): readonly Topic[] => this.#formerList(parent, parent.callouts);

  readonly boundaryCount = ({ boundaries }: Topic): number =>
    (this.#lists.get(boundaries) ?? boundaries).length;

  /** The boundary was there before the change. */
  hadBoundary(boundary: Boundary): boolean {
    return this.#lists.get(boundary.map.boundaries)?.includes(boundary) ?? true;
  }

  readonly isFolded = NOW.isFolded;

  /** False for a subtopic that stood elsewhere, such as on the other side of the map: it leaves no gap beside its parent. */
  readonly #wasBeside = (topic: Topic): boolean => {
    const parent = this.parentOf(topic);
    const grandparent = isTopic(parent) && this.parentOf(parent);
    if (!this.#boxes.has(topic) || !grandparent || !isTopic(grandparent)) return true;
    const [own, beside] = [this.formerBox(topic), this.formerBox(parent)];
    return isLeftOf(beside, this.formerBox(grandparent))
      ? own.right <= beside.left
      : own.left >= beside.right;
  };

  /**
   * The former contents of one of the parent's lists. On a shared map, topics may have come into it since the noted changes. They are
   * left out, as they hung elsewhere before: otherwise, a topic could be below itself.
   */
  #formerList(parent: Topic, list: readonly Topic[], isPart = (_: Topic) => true): readonly Topic[] {
    const before = (this.#lists.get(list) ?? list) as readonly Topic[];
    if (before === list && this.#arrivals.size === 0 && this.#parents.size === 0) return list;
    const wasThere = (topic: Topic) => this.parentOf(topic) === parent && this.arrivalOf(topic) !== 'new';
    return before.filter((topic) => wasThere(topic) && isPart(topic));
  }
}

/** Keeps the first note only: later ones describe what earlier edits of the same group have made. */
function noteFirst<K, V>(notes: Map<K, V>, key: K, before: V): void {
  if (!notes.has(key)) notes.set(key, before);
}
