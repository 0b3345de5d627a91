import type { MapPoint, Point } from '../../../foundation/point.ts';
import { RectF } from '../../../foundation/rect.ts';
import type { ChangeNotes } from '../changeNotes.ts';
import type { FormerBoxes } from '../commands/placement.ts';
import type { IBalloonable } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import { branchWithCallouts } from '../walks.ts';
import { boxOf } from './boxOf.ts';
import { type Look, NOW } from './branches.ts';
import { Change } from './space.ts';

/** A map as it was before an edit, or before several that belong together. Of each thing only the first note counts. */
export class Past implements Look {
  /** What takes more or less room now, or stands elsewhere. */
  readonly changes = new Map<PTopic, Change>();
  private readonly boxes = new Map<PTopic, RectF>();
  private readonly parents = new Map<PTopic, IBalloonable | null>();
  /** What hung on topics, and the boundaries around them, by the lists that hold them now. */
  private readonly lists = new Map<unknown, readonly unknown[]>();
  private readonly hidden = new Set<PTopic>();
  private readonly newTopics = new Set<PTopic>();

  /** Nobody knows how these were, so they count as new where they are. */
  constructor(newTopics: Iterable<PTopic> = []) {
    for (const topic of newTopics) this.addNew(topic);
  }

  addNew(topic: PTopic): void {
    this.newTopics.add(topic);
    this.note(topic, Change.changed);
  }

  note(topic: PTopic, change: Change, box?: RectF): void {
    this.changes.set(topic, Math.max(change, this.changeOf(topic)));
    if (box && !this.isNew(topic)) noteFirst(this.boxes, topic, box);
  }

  /** Somebody has said where the new topic is to be: it stays there, and moves nothing else. */
  hold(topic: PTopic): void {
    this.note(topic, Change.none);
  }

  noteHidden(topic: PTopic): void {
    this.hidden.add(topic);
    this.note(topic, Change.shown);
  }

  noteTree({ parents, lists }: ChangeNotes): void {
    for (const [topic, parent] of parents) noteFirst(this.parents, topic, parent);
    for (const [list, before] of lists) noteFirst(this.lists, list, before);
  }

  /** A hand has taken the topic away from there with all that hangs on it, before any edit could note it. */
  noteTaken(topic: PTopic, before: ReadonlyMap<PTopic, MapPoint>): void {
    const { center } = topic.box;
    const way = center.minus(before.get(topic) ?? center);
    for (const each of branchWithCallouts(topic)) {
      const box = boxOf(each);
      // Each may have gone another way, since branches turn round on the other side of their parent. What was hung on this one
      // meanwhile has only gone along.
      const from = before.get(each) ?? each.box.center.minus(way);
      box.setPosition(box.LT.minus(each.box.center.minus(from)));
      this.note(each, Change.shown, box);
    }
    this.addNew(topic);
  }

  /** These have come together from elsewhere, where they had other sizes. */
  noteArrived(formerBoxes: FormerBoxes): void {
    for (const [topic, box] of formerBoxes) {
      const { pTarent: parent, children, callouts } = topic;
      const isBelow = parent && formerBoxes.has(parent);
      if (isBelow) this.parents.set(topic, parent);
      for (const list of [children, callouts]) this.lists.set(list, [...list]);
      this.note(topic, isBelow ? Change.shown : Change.changed, box);
    }
  }

  isNew(topic: PTopic): boolean {
    return this.newTopics.has(topic);
  }

  parentOf(topic: PTopic): IBalloonable | null {
    const before = this.parents.get(topic);
    return before === undefined ? topic.parent : before;
  }

  /** It hangs where it hung, though it may have been hidden. */
  wasThere(topic: PTopic): boolean {
    return !this.isNew(topic) && this.parentOf(topic) === topic.parent;
  }

  /** It has come from another place on the map, and looks for one here. */
  hasArrived(topic: PTopic): boolean {
    return !this.wasThere(topic) && this.stoodSomewhere(topic);
  }

  /** What is new where it is may have stood elsewhere before a hand took it. */
  private stoodSomewhere(topic: PTopic): boolean {
    return !this.isNew(topic) || this.boxes.has(topic);
  }

  readonly changeOf = (topic: PTopic): Change => this.changes.get(topic) ?? Change.none;

  readonly boxOf = (topic: PTopic): RectF => this.boxes.get(topic)?.getCopy() ?? boxOf(topic);

  /** As it was, if it has only grown there. To be read only. */
  readonly ungrown = (topic: PTopic): RectF => {
    const before = this.boxes.get(topic);
    return before?.LT.equals(topic.box.position) ? before : boxOf(topic);
  };

  /** Where its middle was before it got another size where it stands now. */
  centerOf(topic: PTopic): Point {
    return RectF.at(topic.box.position, this.boxOf(topic).getSize()).getCenter();
  }

  readonly childrenOf = ({ children }: PTopic): readonly PTopic[] => this.listed(children);

  readonly calloutsOf = ({ callouts }: PTopic): readonly PTopic[] => this.listed(callouts);

  readonly isBounded = ({ boundaries }: PTopic): boolean =>
    (this.lists.get(boundaries) ?? boundaries).length > 0;

  readonly isFolded = (topic: PTopic): boolean =>
    NOW.isFolded(topic) ||
    (!this.hidden.has(topic) && topic.children.some((child) => this.hidden.has(child)));

  private listed(list: readonly PTopic[]): readonly PTopic[] {
    const before = (this.lists.get(list) ?? list) as readonly PTopic[];
    if (before === list && this.newTopics.size === 0) return list;
    return before.filter((topic) => this.stoodSomewhere(topic));
  }
}

/** Later ones tell what edits of the same group have made of it. */
function noteFirst<K, V>(notes: Map<K, V>, key: K, before: V): void {
  if (!notes.has(key)) notes.set(key, before);
}
