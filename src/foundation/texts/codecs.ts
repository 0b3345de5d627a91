/**
 * Text to bytes and Base64, as stored maps, exported pages and native hosts write them. The platform's own
 * decoders reject or replace some of what must be read here.
 */

/** Text from character codes, in pieces, since a call takes only so many arguments. */
function textFromCodes(codes: Uint8Array | Uint16Array): string {
  let text = '';
  for (let i = 0; i < codes.length; i += 8192) text += String.fromCharCode(...codes.subarray(i, i + 8192));
  return text;
}

export const utf8 = {
  /** Throws for half of a surrogate pair: it has no bytes. */
  encode(text: string): Uint8Array {
    if (/\p{Surrogate}/u.test(text))
      throw new Error('The text holds half of a character and has no UTF-8 form.');
    return new TextEncoder().encode(text);
  },

  /**
   * Never fails: it reads overlong forms, and characters written as two surrogates of three bytes each.
   * Bytes missing at the end count as 0.
   */
  decode(bytes: ArrayLike<number>): string {
    const codes = new Uint16Array(bytes.length);
    let length = 0;
    let at = 0;
    const next = () => bytes[at++] ?? 0;
    while (at < bytes.length) {
      const first = next();
      if (first < 0x80) {
        codes[length++] = first;
      } else if (first >= 0xc0 && first < 0xe0) {
        codes[length++] = ((first & 0x1f) << 6) | (next() & 0x3f);
      } else {
        const character = fourByteCharacter(bytes, at - 1);
        if (character) {
          at += 3;
          codes[length++] = 0xd800 + ((character - 0x10000) >> 10);
          codes[length++] = 0xdc00 + (character & 0x3ff);
        } else {
          codes[length++] = ((first & 0x0f) << 12) | ((next() & 0x3f) << 6) | (next() & 0x3f);
        }
      }
    }
    return textFromCodes(codes.subarray(0, length));
  },
};

/** The character from U+10000 on that four well-formed bytes stand for, else 0. */
function fourByteCharacter(bytes: ArrayLike<number>, at: number): number {
  let character = bytes[at] ?? 0;
  if (character < 0xf0 || character > 0xf4) return 0;
  character &= 0x07;
  for (let i = 1; i < 4; i++) {
    const byte = bytes[at + i] ?? 0;
    if (byte < 0x80 || byte > 0xbf) return 0;
    character = (character << 6) | (byte & 0x3f);
  }
  return character >= 0x10000 && character <= 0x10ffff ? character : 0;
}

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const PADDING = '='.charCodeAt(0);
const ILLEGAL = 255;
const VALUES = new Uint8Array(128).fill(ILLEGAL);
for (let i = 0; i < ALPHABET.length; i++) VALUES[ALPHABET.charCodeAt(i)] = i;
VALUES[PADDING] = 0;

export const base64 = {
  /** Scripts of hosts may send a plain list. */
  encodeFromBytes(bytes: ArrayLike<number>): string {
    return btoa(textFromCodes(bytes instanceof Uint8Array ? bytes : Uint8Array.from(bytes)));
  },

  encode(text: string): string {
    return base64.encodeFromBytes(utf8.encode(text));
  },

  /** Skips foreign characters such as line breaks, with a warning. Returns undefined when the text ends too early. */
  decodeToBytes(data: string): Uint8Array | undefined {
    const bytes = new Uint8Array(Math.ceil((data.length * 3) / 4));
    let length = 0;
    let buffer = 0;
    let bits = 0;
    for (let i = 0; i < data.length; i++) {
      const code = data.charCodeAt(i);
      const value = VALUES[code] ?? ILLEGAL;
      if (value === ILLEGAL) {
        console.warn(`WARN: Illegal characters (code=${code}) in position ${i}`);
        continue;
      }
      buffer = ((buffer << 6) | value) & 0xffff;
      bits += 6;
      if (bits < 8) continue;
      bits -= 8;
      if (code !== PADDING) bytes[length++] = buffer >> bits;
    }
    if (bits === 0) return bytes.slice(0, length);
    console.error('ERROR: Corrupted base64 string');
    return undefined;
  },

  decode(data: string): string | undefined {
    const bytes = base64.decodeToBytes(data);
    return bytes && utf8.decode(bytes);
  },
};

/** Two forms of Base64 for addresses. They differ in what "_" means, so neither reads the other. */
export const base64urlsafe = {
  /** The web form, of titles in page addresses: "-", "!" and "_" for "+", "/" and "=". */
  encode(text: string): string {
    return base64.encode(text).replaceAll('+', '-').replaceAll('/', '!').replaceAll('=', '_');
  },

  decode(text: string): string | undefined {
    return base64.decode(text.replaceAll('-', '+').replaceAll('!', '/').replaceAll('_', '='));
  },

  /** The Android form, of maps from an Android host: "-" and "_" for "+" and "/"; "=" stays, and may be left out at the end. */
  encodeAndroid(text: string): string {
    return base64.encode(text).replaceAll('+', '-').replaceAll('/', '_');
  },

  decodeAndroid(text: string): string | undefined {
    // Android's own encoder adds line breaks unless the host turns them off.
    const letters = text
      .replaceAll('-', '+')
      .replaceAll('_', '/')
      .replace(/[\s=]+/g, '');
    return base64.decode(letters.padEnd(Math.ceil(letters.length / 4) * 4, '='));
  },
};

/** The Base64 text of a file. */
export const encodeBlob = async (blob: Blob): Promise<string> =>
  base64.encodeFromBytes(new Uint8Array(await blob.arrayBuffer()));
