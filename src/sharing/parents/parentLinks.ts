/**
 * Hangs topics where their values say. Without that parent a topic floats until the parent is back; of several topics
 * that hang on each other in a circle, the one that was hung last floats, and so does every central topic but the first.
 */
import { readWhole } from '../../foundation/geometry/coordinates.ts';
import { Guid } from '../../foundation/guid.ts';
import { canHangOn } from '../../model/live/commands/reparent.ts';
import { isTopic, type MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { setParent } from '../../model/live/items/topicTree.ts';
import type { MindMap } from '../../model/live/map.ts';
import { refreshVisibility } from '../../model/live/visibility.ts';
import { dependenciesOf, dependentsOf } from '../../model/live/walks.ts';
import { TopicType } from '../../model/properties/enums.ts';
import type { Beginning, ParentLink } from '../beginning.ts';
import { ASPECT, type SharedValues } from '../values.ts';
import { closingCircles } from './circles.ts';

const FLOATING: ParentLink = { parent: Guid.empty, type: TopicType.floatingElement, time: 0 };

const isCentral = ({ parent, type }: ParentLink) => Guid.isEmpty(parent) && type === TopicType.centralElement;

export class ParentLinks {
  /** Topics that float although they belong somewhere. */
  readonly #orphans = new Set<Topic>();
  /** Topics that float because they would close a circle if they hung where they belong. */
  #refused: ReadonlySet<Guid> = new Set();
  /** Several people may have made a central topic: the first one is it, and the others float. */
  #central: Topic | undefined;

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
    private readonly beginning: Beginning,
  ) {}

  /** These topics stand where they would be beside their missing parent. */
  get orphans(): Iterable<Topic> {
    return this.#orphans;
  }

  /** Where a topic belongs. */
  intendedLinkOf(id: Guid): ParentLink {
    const value = this.values.get({ id, aspect: ASPECT.parent });
    if (value?.text === undefined) return this.beginning.parentLinks.get(id) ?? FLOATING;
    const [parent = '', type = ''] = value.text.split(';');
    return { parent: Guid.from(parent), type: readWhole(type), time: value.time };
  }

  /** Lets the next `hangTopics` check whether these topics hang where they belong. */
  recheck(topics: Iterable<Topic>): void {
    for (const topic of topics) this.#orphans.add(topic);
  }

  /** Called when a topic's parent is about to be removed: the topic floats. */
  makeOrphan(topic: Topic): void {
    this.recheck([topic]);
    setParent(topic, null);
    refreshVisibility(topic);
  }

  /** Hangs these topics, and all that wait for a parent, where they belong. Returns those that it has hung elsewhere. */
  hangTopics(topics: Iterable<Topic> = []): Topic[] {
    const { map } = this;
    const topicsToHang = [...new Set([...topics, ...this.#orphans])].filter(
      (topic) => map.getTopic(topic.id) === topic,
    );
    this.#orphans.clear();
    if (this.#refused.size > 0 || this.#areInCircle(topicsToHang)) {
      const before = this.#refused;
      this.#refused = this.#findRefused();
      for (const id of new Set([...before, ...this.#refused])) {
        const topic = map.getTopic(id);
        if (topic && !topicsToHang.includes(topic)) topicsToHang.push(topic);
      }
    }
    this.#chooseCentral(topicsToHang);
    const moving = topicsToHang.filter((topic) => !this.#hasRightParent(topic));
    moving.forEach((topic, index) => {
      const { parent, type } = this.#presentLinkOf(topic);
      // The new parent may still hang on this topic, if it is to be moved as well: so all that remain are taken off first.
      if (parent && !canHangOn(topic, parent)) {
        for (const other of moving.slice(index)) setParent(other, null);
        // If it still does, a change that would free it has arrived, but is not on the map yet: this topic waits for it.
        if (!canHangOn(topic, parent)) {
          this.#orphans.add(topic);
          return;
        }
      }
      setParent(topic, parent, type);
    });
    for (const topic of moving) refreshVisibility(topic);
    return moving;
  }

  /** Chooses the central topic if one of these wants to be it. Adds the present one, which may have to float instead. */
  #chooseCentral(topicsToHang: Topic[]): void {
    const isIntended = ({ id }: Topic) => isCentral(this.intendedLinkOf(id));
    if (!topicsToHang.some(isIntended)) return;
    const present = this.map.topics.filter((topic) => topic.isCentral && !topicsToHang.includes(topic));
    topicsToHang.push(...present);
    const timeOf = ({ id }: Topic) => this.intendedLinkOf(id).time;
    const candidates = topicsToHang.filter(isIntended);
    [this.#central] = candidates.sort((a, b) => timeOf(a) - timeOf(b) || (a.id < b.id ? -1 : 1));
  }

  /** Where the topic can hang now. One that belongs elsewhere is added to `#orphans`. */
  #presentLinkOf(topic: Topic): { parent: MapItem | null; type: number } {
    const link = this.intendedLinkOf(topic.id);
    const { parent: id, type } = link;
    if (isCentral(link) && topic !== this.#central) {
      this.#orphans.add(topic);
      return { parent: null, type: TopicType.floatingElement };
    }
    if (Guid.isEmpty(id)) return { parent: null, type };
    const parent = this.#refused.has(topic.id) ? null : this.map.getItem(id);
    if (!parent) {
      this.#orphans.add(topic);
      return { parent, type: TopicType.floatingElement };
    }
    const carriesSubtopics = isTopic(parent) && type !== TopicType.calloutElement;
    return { parent, type: carriesSubtopics ? TopicType.topicElement : TopicType.calloutElement };
  }

  #hasRightParent(topic: Topic): boolean {
    const { parent, type } = this.#presentLinkOf(topic);
    const isKnown = !topic.isCentral || this.map.central === topic;
    return topic.parent === parent && topic.topicType.getValue() === type && isKnown;
  }

  /** What a topic belongs on, or what a line hangs on. */
  #above(id: Guid): Guid[] {
    if (this.map.getTopic(id)) return [this.intendedLinkOf(id).parent];
    const line = this.map.getItem(id);
    return line ? dependenciesOf(line).map(({ id }) => id) : [];
  }

  /** Checks what boundaries enclose, too, if anything hangs on them: that may change without any topic being hung elsewhere. */
  #areInCircle(topics: readonly Topic[]): boolean {
    const boundaries = this.map.boundaries.filter((boundary) => dependentsOf(boundary).length > 0);
    const enclosed = boundaries.flatMap((boundary) => boundary.enclosed);
    return this.#closingCircles([...topics, ...enclosed].map(({ id }) => id)).size > 0;
  }

  #closingCircles(topics: readonly Guid[]): Set<Guid> {
    return closingCircles(topics, (id) => this.#above(id));
  }

  /** The topics that would close a circle, when all are hung in the order of their times. */
  #findRefused(): Set<Guid> {
    const reparented = [...this.values.all(ASPECT.parent)]
      .filter(([id]) => this.map.getTopic(id))
      .sort(([a, { time: first }], [b, { time: second }]) => first - second || (a < b ? -1 : 1));
    return this.#closingCircles(reparented.map(([id]) => id));
  }
}
