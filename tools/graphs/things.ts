import type { SpiderGraph, SpiderNode, SpiderRequest } from '../../src/importExport/web/records.ts';
import data from './things.data.json';

interface Thing {
  readonly summary?: string;
  readonly category?: string;
  readonly group?: string;
  readonly link?: string;
  readonly image?: object;
  /** Things that become its subtopics. */
  readonly ties?: readonly string[];
  /** Other things, with what the relationship says. */
  readonly related?: Readonly<Record<string, string>>;
}

const THINGS: Readonly<Record<string, Thing>> = data;
const names = new Map(Object.keys(THINGS).map((name) => [name.toLowerCase(), name]));

/** How many subtopics of a thing are returned, and on how many levels, by the level of detail. */
const REACH: Readonly<Record<string, { most: number; depth: number }>> = {
  minimal: { most: 3, depth: 1 },
  medium: { most: 6, depth: 1 },
  full: { most: 20, depth: 2 },
};

/** The things that the topics name, or those that are to be explored, with what is around them. */
export function findThings({ request_data: { state, ssid, details } }: SpiderRequest): Partial<SpiderGraph> {
  const sent = new Map<string, Partial<SpiderNode>>();
  for (const node of (state?.nodes ?? []) as Partial<SpiderNode>[]) {
    const name = node.ssid ?? names.get(node.label?.trim().toLowerCase() ?? '');
    if (name && !sent.has(name)) sent.set(name, node);
  }
  const { most, depth } = REACH[details] ?? { most: 20, depth: 2 };
  const found = new Set(ssid ?? sent.keys());
  const edges: object[] = [];
  const edge = (source: string, target: string, direction: string, label = '') =>
    edges.push({ id: '', hash: `${source} ${direction} ${target}`, label, source, target, direction });
  let level = [...found];
  for (let i = 0; i < depth; i++) {
    level = level.flatMap((name) => {
      const ties = THINGS[name]?.ties?.slice(0, most) ?? [];
      for (const tie of ties) edge(name, tie, 'none');
      return ties;
    });
    for (const name of level) found.add(name);
  }
  for (const name of [...found]) {
    for (const [other, label] of Object.entries(THINGS[name]?.related ?? {})) {
      found.add(other);
      edge(name, other, 'target', label);
    }
  }
  return { nodes: [...found].map((name) => nodeOf(name, sent.get(name)?.id)), edges };
}

function nodeOf(name: string, id = `new ${name}`): object {
  const { summary = null, category = null, group = null, link, image = null } = THINGS[name] ?? {};
  const uris = link ? [link] : null;
  return { id, ssid: name, label: name, summary, category, group, uris, _ov_image: image, flags: 'sample' };
}
