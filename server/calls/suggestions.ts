import { FileCache } from '../store/fileCache.ts';
import type { MapStore } from '../store/maps.ts';
import { isObject, parseObject } from '../store/mapText.ts';

const MAX_SUGGESTIONS = 8;
const MAX_LENGTH = 60;
/** Reading thousands of maps would take too long, and people mostly repeat what they have typed lately. */
const MAX_MAPS = 300;

/** Suggests texts while one types: those of the topics in the stored maps. */
export class TextSuggestions {
  readonly #texts = new FileCache((key) => this.#textsOf(key));

  constructor(private readonly maps: MapStore) {}

  async find(typed: string): Promise<string[]> {
    const start = typed.trim().toLowerCase();
    if (!start) return [];
    const found = new Set<string>();
    const inside = new Set<string>();
    const maps = (await this.maps.byLastChange()).slice(0, MAX_MAPS);
    this.#texts.forgetAllBut(maps);
    for (const map of maps) {
      for (const text of await this.#texts.get(map)) {
        const lower = text.toLowerCase();
        if (lower === start) continue;
        if (lower.startsWith(start)) found.add(text);
        else if (lower.includes(` ${start}`)) inside.add(text);
      }
    }
    return [...new Set([...found, ...inside])].slice(0, MAX_SUGGESTIONS);
  }

  async #textsOf(key: string): Promise<string[]> {
    const texts = (await this.#topicsOf(key)).flatMap((topic: unknown) => {
      const text = isObject(topic) && typeof topic.text === 'string' ? topic.text.trim() : '';
      return text && text.length <= MAX_LENGTH && !text.includes('\n') ? [text] : [];
    });
    return [...new Set(texts)];
  }

  /** A damaged map must not spoil what the others suggest. */
  async #topicsOf(key: string): Promise<unknown[]> {
    try {
      const { topics } = parseObject((await this.maps.read(key))?.record ?? '{}');
      return Array.isArray(topics) ? topics : [];
    } catch {
      return [];
    }
  }
}
