/*
 * Completes what somebody types with topic texts from the stored maps. A search goes through the
 * maps' change times and reads a map again only when its time differs from the remembered one;
 * otherwise the texts kept from the last reading serve.
 */
import type { MapStore } from './store/maps.ts';
import { isObject, parseObject } from './store/mapText.ts';

const MOST = 8;
const LONGEST = 60;

/** Suggests texts while one types: those of the topics in the stored maps. */
export class Suggestions {
  private readonly known = new Map<string, { changed: number; texts: string[] }>();

  constructor(private readonly maps: MapStore) {}

  async find(typed: string): Promise<string[]> {
    const start = typed.trim().toLowerCase();
    // An empty start would match every text.
    if (!start) return [];
    const found = new Set<string>();
    const inside = new Set<string>();
    for (const { key, changed } of await this.maps.changes()) {
      for (const text of await this.textsOf(key, changed.getTime())) {
        const lower = text.toLowerCase();
        if (lower === start) continue;
        // Texts that begin with the typed ones come before those where a later word does: "pl"
        // gives "Plan" first, then "Project plan", but not "Apple".
        if (lower.startsWith(start)) found.add(text);
        else if (lower.includes(` ${start}`)) inside.add(text);
      }
    }
    return [...new Set([...found, ...inside])].slice(0, MOST);
  }

  private async textsOf(key: string, changed: number): Promise<string[]> {
    const known = this.known.get(key);
    if (known?.changed === changed) return known.texts;
    const texts = (await this.topicsOf(key)).flatMap((topic: unknown) => {
      const text = isObject(topic) && typeof topic.text === 'string' ? topic.text.trim() : '';
      return text && text.length <= LONGEST && !text.includes('\n') ? [text] : [];
    });
    // Keyed by the change time, so a map without usable topics isn't read again either until it
    // changes.
    this.known.set(key, { changed, texts: [...new Set(texts)] });
    return texts;
  }

  /** A damaged map must not spoil what the others suggest. */
  private async topicsOf(key: string): Promise<unknown[]> {
    try {
      const { topics } = parseObject((await this.maps.read(key)) ?? '{}');
      return Array.isArray(topics) ? topics : [];
    } catch {
      return [];
    }
  }
}
