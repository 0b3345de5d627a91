declare const brand: unique symbol;

/**
 * The identifier of an item: canonical GUID text (lower case, groups of 8, 4, 4, 4 and 12). Being texts,
 * identifiers compare with `===` and serve as keys of a Map or a Set.
 */
export type Guid = string & { readonly [brand]: true };

const CANONICAL = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const ANY_SPELLING = /^\{?[\da-f]{8}(-?[\da-f]{4}){3}-?[\da-f]{12}\}?$/i;
const DIGITS = /^[0-9a-f]{32}$/;

// The only places that make a Guid out of a text: here it is known to be canonical.
const EMPTY = '00000000-0000-0000-0000-000000000000' as Guid;

function fromDigits(digits: string): Guid {
  const groups = [digits.slice(0, 8), digits.slice(8, 12), digits.slice(12, 16), digits.slice(16, 20)];
  return `${groups.join('-')}-${digits.slice(20)}` as Guid;
}

/** Random bytes for many identifiers: asking the browser for each takes longer than all the rest. */
const randomBytes = new Uint8Array(16 * 256);
let usedBytes = randomBytes.length;

const DIGITS_OF_BYTE = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));

export const Guid = {
  /** Means "none" wherever an identifier is expected. */
  empty: EMPTY,

  isEmpty(id: Guid): boolean {
    return id === EMPTY;
  },

  /** A new random identifier. */
  create(): Guid {
    if (usedBytes === randomBytes.length) {
      crypto.getRandomValues(randomBytes);
      usedBytes = 0;
    }
    usedBytes += 16;
    return fromBytes(randomBytes.subarray(usedBytes - 16, usedBytes), 4);
  },

  /** The identifier that is so many steps after a random one. It is as unique as another random one, and much faster to make. */
  after(id: Guid, steps: number): Guid {
    const end = (Number.parseInt(id.slice(24), 16) + steps) % 2 ** 48;
    return (id.slice(0, 24) + end.toString(16).padStart(12, '0')) as Guid;
  },

  /**
   * Reads any spelling of a GUID (upper case, braces, no hyphens); an empty text is the empty identifier. Any
   * other text becomes a GUID of its own, always the same one: hand-written identifiers stay distinct, and
   * an identifier can be written anywhere without escaping.
   */
  from(text: string): Guid {
    if (CANONICAL.test(text)) return text as Guid;
    const bare = text.trim();
    if (bare === '') return EMPTY;
    const digits = bare.replace(/[{}()-]/g, '').toLowerCase();
    return DIGITS.test(digits) ? fromDigits(digits) : fromBytes(hash(bare), 8);
  },

  /** Reads valid spellings of a GUID only. Returns undefined for any other value. */
  read(value: unknown): Guid | undefined {
    return typeof value === 'string' && ANY_SPELLING.test(value) ? Guid.from(value) : undefined;
  },

  /** Returns undefined only if there is no text; an empty one is the empty identifier. */
  parseOptional(text: string | null | undefined): Guid | undefined {
    return text == null ? undefined : Guid.from(text);
  },

  /** Reads a list joined by commas. */
  parseNGuids(text: string | null | undefined): Guid[] {
    return text ? text.split(',').map(Guid.from) : [];
  },
};

function fromBytes(bytes: Uint8Array, version: 4 | 8): Guid {
  let digits = '';
  for (const byte of bytes) digits += DIGITS_OF_BYTE[byte];
  const variant = ((Number.parseInt(digits.charAt(16), 16) & 3) | 8).toString(16);
  return fromDigits(digits.slice(0, 12) + version + digits.slice(13, 16) + variant + digits.slice(17));
}

/** 16 bytes from a text. Stored maps rely on it: never change it. */
function hash(text: string): Uint8Array {
  const lanes = new Uint32Array([0x811c9dc5, 0x9e3779b9, 0x85ebca6b, 0xc2b2ae35]);
  const stir = (value: number) => {
    let carry = value;
    for (let i = 0; i < 4; i++) {
      const mixed = Math.imul((lanes[i] ?? 0) ^ carry, 0x01000193 + 2 * i);
      carry = mixed ^ (mixed >>> 15);
      lanes[i] = carry;
    }
  };
  for (let i = 0; i < text.length; i++) stir(text.charCodeAt(i));
  for (let i = 0; i < 4; i++) stir(text.length);
  const bytes = new DataView(new ArrayBuffer(16));
  for (const [i, lane] of lanes.entries()) bytes.setUint32(4 * i, lane);
  return new Uint8Array(bytes.buffer);
}

let lastSessionId = 0;

/** A number for an item while the page lives; never stored or sent. */
export function newSessionId(): number {
  lastSessionId += 1;
  return lastSessionId;
}
