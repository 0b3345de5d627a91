/**
 * Remembers what the graph service has answered for a map. It refers to items by their ids, since undo and redo create new
 * objects with the same ids.
 */
import type { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { AnswerNode } from './answer.ts';
import type { SpiderPoint, SpiderSize } from './records.ts';

/** A node with its topic on the map. */
export interface KnownNode extends AnswerNode {
  readonly topic: Guid;
  /** The editor's own values of the node, which replace the service's when the node is sent back. */
  own: { readonly id: string; readonly pos: SpiderPoint | null; readonly size: SpiderSize };
}

/** An edge that has become a tie (from a parent to its child) or a relationship. */
export interface KnownEdge {
  readonly id: string;
  readonly hash: string | undefined;
  readonly record: object;
}

/** What one answer has added to the map. */
export interface MergedAnswer {
  /** The undo step of that, if the answer has changed the map. */
  readonly step: object | undefined;
  readonly nodes: ReadonlyMap<string, KnownNode>;
  readonly edges: readonly KnownEdge[];
}

export const isUndone = (map: MindMap, { step }: MergedAnswer): boolean =>
  step !== undefined && !map.stack.isInEffect(step);

const answers = new WeakMap<MindMap, MergedAnswer[]>();

export function rememberAnswer(map: MindMap, brought: MergedAnswer): void {
  const all = answers.get(map) ?? [];
  answers.set(map, all);
  all.push(brought);
}

/** Ties have no id of their own. */
export const idOfTie = (parent: Guid, child: Guid): string => `${parent}|${child}`;

/**
 * What is known at this moment. Of an undone answer, only nodes whose topics are still on the map count, so that the others can
 * be added again.
 */
export class KnownGraph {
  readonly #nodes = new Map<Guid, KnownNode[]>();
  readonly #ssids = new Set<string>();
  readonly #edges = new Map<string, KnownEdge>();
  readonly #hashes = new Set<string>();

  constructor(map: MindMap) {
    for (const brought of answers.get(map) ?? []) {
      const isGone = isUndone(map, brought);
      for (const node of brought.nodes.values()) {
        if (isGone && !map.getTopic(node.topic)) continue;
        this.#ssids.add(node.ssid);
        this.#nodes.set(node.topic, [...(this.#nodes.get(node.topic) ?? []), node]);
      }
      if (isGone) continue;
      for (const edge of brought.edges) {
        this.#edges.set(edge.id, edge);
        if (edge.hash) this.#hashes.add(edge.hash);
      }
    }
  }

  nodeOf(topic: Guid): KnownNode | undefined {
    return this.#nodes.get(topic)?.at(-1);
  }

  /** All nodes that were answered for a topic, in their order. */
  nodesOf(topic: Guid): readonly KnownNode[] {
    return this.#nodes.get(topic) ?? [];
  }

  /** Takes the id of a tie or a relationship. */
  edgeOf(id: string): KnownEdge | undefined {
    return this.#edges.get(id);
  }

  /** Whether the node has a topic, or had one that the user has deleted. */
  isUsed(ssid: string): boolean {
    return this.#ssids.has(ssid);
  }

  isEdgeUsed(hash: string | undefined): boolean {
    return hash !== undefined && this.#hashes.has(hash);
  }
}
