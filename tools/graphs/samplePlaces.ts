import type {
  SpiderGraph,
  SpiderNode,
  SpiderPoint,
  SpiderRequest,
  SpiderSize,
} from '../../src/importExport/web/records.ts';

interface Edge {
  readonly source: string;
  readonly target: string;
  readonly direction: string;
}

interface Box extends SpiderPoint, SpiderSize {}

const GAP = { x: 60, y: 16 };
const ROW = 20;
const UP_AND_DOWN = [
  { x: 0, y: ROW },
  { x: 0, y: -ROW },
];

const meets = (a: Box, b: Box) =>
  a.x < b.x + b.w + GAP.y && b.x < a.x + a.w + GAP.y && a.y < b.y + b.h + GAP.y && b.y < a.y + a.h + GAP.y;

/** Finds places for topics. Those of the map stay. New ones come left and right of their parents, as near as there is room. */
export class SamplePlaces {
  /** Where topics stood when they were looked up: their nodes come back without a place. */
  readonly #former = new Map<string, SpiderPoint>();

  note({ request_data: { state } }: SpiderRequest): void {
    for (const { id, pos } of (state?.nodes ?? []) as SpiderNode[]) if (pos) this.#former.set(id, pos);
  }

  find({ request_data: { state } }: SpiderRequest): Partial<SpiderGraph> {
    const nodes = (state?.nodes ?? []) as SpiderNode[];
    const edges = (state?.edges ?? []) as Edge[];
    const boxes = new Map<string, Box>();
    for (const { id, ssid, pos, size } of nodes) {
      const place = pos ?? this.#former.get(id);
      if (place) boxes.set(ssid ?? id, { ...place, w: size?.w ?? 0, h: size?.h ?? 0 });
    }
    const sizes = new Map(nodes.map(({ ssid, size }) => [ssid, size ?? { w: 0, h: 0 }]));
    const ties = edges.filter(({ direction }) => direction === 'none');
    const childrenOf = (name: string) =>
      ties.filter(({ source, target }) => source === name && !boxes.has(target)).map(({ target }) => target);
    const heightOf = (name: string): number => {
      const below = childrenOf(name).reduce((sum, child) => sum + heightOf(child) + GAP.y, -GAP.y);
      return Math.max(sizes.get(name)?.h ?? 0, below);
    };
    /** Places branches that are not in the map yet in a column beside a box. */
    const column = (host: Box, names: readonly string[], toLeft: boolean): [string, Box][] => {
      let top = host.y + host.h / 2 - names.reduce((sum, name) => sum + heightOf(name) + GAP.y, -GAP.y) / 2;
      return names.flatMap((name) => {
        const { w, h } = sizes.get(name) ?? { w: 0, h: 0 };
        const room = heightOf(name);
        const x = toLeft ? host.x - GAP.x - w : host.x + host.w + GAP.x;
        const box = { x, y: top + (room - h) / 2, w, h };
        top += room + GAP.y;
        return [[name, box] as [string, Box], ...column(box, childrenOf(name), toLeft)];
      });
    };
    /** Moves boxes to the nearest free place in one of these directions. */
    const put = (placed: readonly [string, Box][], ways: readonly SpiderPoint[]) => {
      const isFree = ({ x, y }: SpiderPoint) =>
        placed.every(([, box]) => {
          const moved = { ...box, x: box.x + x, y: box.y + y };
          return [...boxes.values()].every((other) => !meets(moved, other));
        });
      for (let steps = 0; ; steps++) {
        const way = ways.map(({ x, y }) => ({ x: steps * x, y: steps * y })).find(isFree);
        if (!way) continue;
        for (const [name, box] of placed) boxes.set(name, { ...box, x: box.x + way.x, y: box.y + way.y });
        return;
      }
    };
    for (const [name, host] of [...boxes]) {
      const children = childrenOf(name);
      const tieToParent = ties.find(({ target }) => target === name);
      const parent = tieToParent && boxes.get(tieToParent.source);
      const half = parent ? (host.x < parent.x ? 0 : children.length) : Math.ceil(children.length / 2);
      put(column(host, children.slice(0, half), false), UP_AND_DOWN);
      put(column(host, children.slice(half), true), UP_AND_DOWN);
    }
    for (const { ssid, size } of nodes) {
      if (!ssid || boxes.has(ssid) || ties.some(({ target }) => target === ssid)) continue;
      const bottom = Math.max(0, ...Array.from(boxes.values(), ({ y, h }) => y + h));
      const root = { x: 0, y: bottom + 3 * ROW, w: size?.w ?? 0, h: size?.h ?? 0 };
      put([[ssid, root], ...column(root, childrenOf(ssid), false)], UP_AND_DOWN);
    }
    // Reversed, since the editor centres the view mostly on the last nodes. The topics that were looked up come first here.
    return {
      nodes: nodes.map((node) => ({ ...node, pos: boxes.get(node.ssid ?? '') ?? node.pos })).reverse(),
    };
  }
}
