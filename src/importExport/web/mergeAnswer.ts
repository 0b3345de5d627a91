/** Adds an answer of the graph service to the map: new topics with their contents, parents, relationships and boundaries. */
import { Guid } from '../../foundation/guid.ts';
import { createBoundary } from '../../model/live/commands/createLines.ts';
import { reparentInPlace } from '../../model/live/commands/reparent.ts';
import { group } from '../../model/live/edit.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { asNote, ImportingContext } from '../importingContext.ts';
import type { Answer, AnswerEdge, AnswerNode } from './answer.ts';
import {
  idOfTie,
  type KnownEdge,
  KnownGraph,
  type KnownNode,
  type MergedAnswer,
  rememberAnswer,
} from './known.ts';
import { sizeOf } from './mapAsGraph.ts';
import { placeNewTrees } from './newPlaces.ts';
import { parentsOf } from './parents.ts';

/** Adds everything in one undo step. */
export function mergeAnswer(map: MindMap, answer: Answer): MergedAnswer {
  const before = map.stack.lastStep;
  const merge = new Merge(map, answer);
  group(map, () => merge.run(), EditKind.method_Create_CopyPaste);
  const { lastStep } = map.stack;
  const brought = { ...merge.result(), step: lastStep === before ? undefined : lastStep };
  rememberAnswer(map, brought);
  return brought;
}

class Merge {
  readonly #known: KnownGraph;
  readonly #context: ImportingContext;
  /** The topics of the answer's nodes by `ssid`, including new ones. */
  readonly #topics = new Map<string, Topic>();
  readonly #made = new Set<Topic>();
  readonly #edges: KnownEdge[] = [];

  constructor(
    private readonly map: MindMap,
    private readonly answer: Answer,
  ) {
    this.#known = new KnownGraph(map);
    this.#context = new ImportingContext(map);
  }

  run(): void {
    const { nodes, edges } = this.answer;
    const fresh = this.#matchTopics();
    const isNamed = (ssid: string) => fresh.has(ssid) || this.#topics.has(ssid);
    const ties = edges.filter(({ isTie, hash, source, target }) => {
      return isTie && isNamed(source) && isNamed(target) && !this.#known.isEdgeUsed(hash);
    });
    this.#makeTopics(fresh, parentsOf(fresh, ties));
    for (const tie of ties) this.#tie(tie);
    for (const edge of edges) if (!edge.isTie) this.#relate(edge);
    this.#enclose();
    // After the ties: undo puts topics back by their middles, so their sizes must be those from when they were moved.
    for (const [ssid, topic] of this.#topics) {
      const node = nodes.get(ssid);
      if (node) this.#fill(topic, node);
    }
    placeNewTrees(this.#context, this.#made);
  }

  result(): Omit<MergedAnswer, 'step'> {
    const nodes = new Map<string, KnownNode>();
    for (const [ssid, topic] of this.#topics) {
      const node = this.answer.nodes.get(ssid);
      if (!node) continue;
      const { box, id, imageId } = topic;
      const { image } = node;
      // The picture may not have loaded yet, so the topic is measured with its size from the answer.
      const rect = image?.id === imageId.getValue() ? box.measureWithImage(image.size) : box.rect;
      const own = { id, pos: null, size: sizeOf(rect) };
      nodes.set(ssid, { ...node, topic: id, own });
    }
    return { nodes, edges: this.#edges };
  }

  /** Finds the topics that exist already, and returns the nodes that are to become new ones. */
  #matchTopics(): Map<string, AnswerNode> {
    const fresh = new Map<string, AnswerNode>();
    for (const [ssid, node] of this.answer.nodes) {
      const topic = node.id && this.map.getTopic(node.id);
      if (topic) this.#topics.set(ssid, topic);
      else if (node.text && !this.#known.isUsed(ssid)) fresh.set(ssid, node);
    }
    return fresh;
  }

  /** Creates topics in the order of the answer, but each after its parent. */
  #makeTopics(fresh: ReadonlyMap<string, AnswerNode>, parents: ReadonlyMap<string, string>): void {
    for (const ssid of fresh.keys()) {
      const missing: string[] = [];
      for (let at: string | undefined = ssid; at && !this.#topics.has(at); at = parents.get(at))
        missing.push(at);
      for (const next of missing.reverse()) {
        const parent = this.#topics.get(parents.get(next) ?? '');
        const { topic } = parent ? this.#context.subtopic(parent) : this.#context.floating();
        this.#context.text(fresh.get(next)?.text);
        if (!topic) continue;
        this.#topics.set(next, topic);
        this.#made.add(topic);
      }
    }
  }

  /** Fills in note, link and image. Replaces those from earlier answers, but never the user's own. */
  #fill(topic: Topic, { note, link, image }: AnswerNode): void {
    const earlier = this.#known.nodesOf(topic.id);
    const context = this.#context.with(topic);
    const isFree = (value: string, brought: (node: AnswerNode) => string | undefined) =>
      !value || earlier.some((node) => brought(node) === value);
    if (isFree(topic.note.html.getValue(), (node) => node.note && asNote(node.note))) context.note(note);
    context.addLink(
      link,
      earlier.flatMap((node) => node.link ?? []),
    );
    const shown = topic.imageId.getValue();
    if (image && (Guid.isEmpty(shown) || isFree(shown, (node) => node.image?.id))) {
      context.image(image.id, image.type);
    }
  }

  #tie(edge: AnswerEdge): void {
    const [parent, child] = [this.#topics.get(edge.source), this.#topics.get(edge.target)];
    if (!parent || !child) return;
    // New topics have this parent already. The central topic can't have one, and callouts stay where they are.
    const mayMove = !this.#made.has(child) && !child.isCentral && !child.isCallout;
    if (mayMove && child.parentTopic !== parent) reparentInPlace(child, parent);
    this.#keep(edge, idOfTie(parent.id, child.id));
  }

  #relate(edge: AnswerEdge): void {
    const existing = edge.id && this.map.getRelationship(edge.id);
    if (existing) {
      this.#keep(edge, existing.id);
      return;
    }
    const [source, target] = [this.#topics.get(edge.source), this.#topics.get(edge.target)];
    if (!source || !target || this.#known.isEdgeUsed(edge.hash)) return;
    const { currentRelationship } = this.#context.relationship(source, target).label(edge.label);
    if (currentRelationship) this.#keep(edge, currentRelationship.id);
  }

  #keep({ hash, record }: AnswerEdge, id: Guid | string): void {
    if (hash) this.#edges.push({ id, hash, record: { ...record, id } });
  }

  /** Siblings of one group get a boundary around them, unless they have it already. */
  #enclose(): void {
    // Sets, since several nodes may stand for one topic.
    const groups = new Map<string, Set<Topic>>();
    for (const [ssid, topic] of this.#topics) {
      const name = this.answer.nodes.get(ssid)?.group;
      if (name) groups.set(name, new Set(groups.get(name)).add(topic));
    }
    for (const group of groups.values()) {
      const topics = [...group];
      const isAround = (parents: readonly Topic[]) =>
        parents.length === topics.length && parents.every((parent) => topics.includes(parent));
      if (!topics[0]?.boundaries.some(({ enclosed }) => isAround(enclosed))) createBoundary(this.map, topics);
    }
  }
}
