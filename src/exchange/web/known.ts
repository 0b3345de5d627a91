/**
 * What the graph service has told about a map. It is kept beside the map, by identifiers: undo and redo make new items
 * under the old ones.
 */
import type { GuidD } from '../../foundation/guid.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { AnswerNode } from './answer.ts';
import type { SpiderPoint, SpiderSize } from './records.ts';

/** A node that has its topic. */
export interface KnownNode extends AnswerNode {
  readonly topic: GuidD;
  /** What the editor says of the node, over what has come with it. */
  own: { readonly id: string; readonly pos: SpiderPoint | null; readonly size: SpiderSize };
}

/** An edge that has become a tie or a relationship. */
export interface KnownEdge {
  readonly id: string;
  readonly hash: string | undefined;
  readonly record: object;
}

/** What one answer has brought. */
export interface Brought {
  /** The step by which it came into the map, if it has changed anything there. */
  readonly step: object | undefined;
  readonly nodes: ReadonlyMap<string, KnownNode>;
  readonly edges: readonly KnownEdge[];
}

export const isUndone = (map: PMapDocument, { step }: Brought): boolean =>
  step !== undefined && !map.stack.isInEffect(step);

const answers = new WeakMap<PMapDocument, Brought[]>();

export function remember(map: PMapDocument, brought: Brought): void {
  const all = answers.get(map) ?? [];
  answers.set(map, all);
  all.push(brought);
}

/** A tie has no identifier of its own. */
export const idOfTie = (parent: GuidD, child: GuidD): string => `${parent}|${child}`;

/** What counts at this moment: an answer that was undone may bring the same once more. */
export class Known {
  private readonly nodes = new Map<GuidD, KnownNode[]>();
  private readonly ssids = new Set<string>();
  private readonly edges = new Map<string, KnownEdge>();
  private readonly hashes = new Set<string>();

  constructor(map: PMapDocument) {
    for (const brought of answers.get(map) ?? []) {
      const isGone = isUndone(map, brought);
      for (const node of brought.nodes.values()) {
        if (isGone && !map.getTopicByUID(node.topic)) continue;
        this.ssids.add(node.ssid);
        this.nodes.set(node.topic, [...(this.nodes.get(node.topic) ?? []), node]);
      }
      if (isGone) continue;
      for (const edge of brought.edges) {
        this.edges.set(edge.id, edge);
        if (edge.hash) this.hashes.add(edge.hash);
      }
    }
  }

  nodeOf(topic: GuidD): KnownNode | undefined {
    return this.nodes.get(topic)?.at(-1);
  }

  /** All that has ever come for a topic, the first one first. */
  nodesOf(topic: GuidD): readonly KnownNode[] {
    return this.nodes.get(topic) ?? [];
  }

  /** Of a tie or a relationship. */
  edgeOf(id: string): KnownEdge | undefined {
    return this.edges.get(id);
  }

  /** There is a topic for it, or the user has deleted that. */
  isUsed(ssid: string): boolean {
    return this.ssids.has(ssid);
  }

  isEdgeUsed(hash: string | undefined): boolean {
    return hash !== undefined && this.hashes.has(hash);
  }
}
