/** A small baseline JPEG writer: colours at half resolution, fixed tables. */

const ZIGZAG = [
  0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5, 12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6, 7,
  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46,
  53, 60, 61, 54, 47, 55, 62, 63,
];

// The usual quantisation tables for brightness and colour, row by row.
const LUMA = [
  16, 11, 10, 16, 24, 40, 51, 61, 12, 12, 14, 19, 26, 58, 60, 55, 14, 13, 16, 24, 40, 57, 69, 56, 14, 17, 22,
  29, 51, 87, 80, 62, 18, 22, 37, 56, 68, 109, 103, 77, 24, 35, 55, 64, 81, 104, 113, 92, 49, 64, 78, 87, 103,
  121, 120, 101, 72, 92, 95, 98, 112, 100, 103, 99,
];
/**
 * Only the 4 by 4 corner of low frequencies has steps of its own; the rest is 99. Index 9 is x =
 * 1, y = 1, so it takes `corner[5]`, 21.
 */
const CHROMA = Array.from({ length: 64 }, (_, index) => {
  const corner = [17, 18, 24, 47, 18, 21, 26, 66, 24, 26, 56, 99, 47, 66, 99, 99];
  const [x, y] = [index % 8, index >> 3];
  return x < 4 && y < 4 ? (corner[y * 4 + x] ?? 99) : 99;
});

/**
 * `counts[i]` tells how many codes are i + 1 bits long, and `values` lists the symbols from the
 * shortest code to the longest. The counts must add up to the number of values.
 */
interface HuffmanTable {
  readonly counts: readonly number[];
  readonly values: readonly number[];
}

const bytes = (hex: string) => [...Buffer.from(hex, 'hex')];

const DC: HuffmanTable[] = [
  { counts: [0, 1, 5, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0], values: bytes('000102030405060708090a0b') },
  { counts: [0, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0], values: bytes('000102030405060708090a0b') },
];
const AC: HuffmanTable[] = [
  {
    counts: [0, 2, 1, 3, 3, 2, 4, 3, 5, 5, 4, 4, 0, 0, 1, 125],
    values: bytes(
      '01020300041105122131410613516107227114328191a1082342b1c11552d1f02433627282090a161718191a25262728292a3435363738393a' +
        '434445464748494a535455565758595a636465666768696a737475767778797a838485868788898a92939495969798999aa2a3a4a5a6a7a8a9aa' +
        'b2b3b4b5b6b7b8b9bac2c3c4c5c6c7c8c9cad2d3d4d5d6d7d8d9dae1e2e3e4e5e6e7e8e9eaf1f2f3f4f5f6f7f8f9fa',
    ),
  },
  {
    counts: [0, 2, 1, 2, 4, 4, 3, 4, 7, 5, 4, 4, 0, 1, 2, 119],
    values: bytes(
      '000102031104052131061241510761711322328108144291a1b1c109233352f0156272d10a162434e125f11718191a262728292a35363738393a' +
        '434445464748494a535455565758595a636465666768696a737475767778797a82838485868788898a92939495969798999aa2a3a4a5a6a7a8a9aa' +
        'b2b3b4b5b6b7b8b9bac2c3c4c5c6c7c8c9cad2d3d4d5d6d7d8d9dae2e3e4e5e6e7e8e9eaf2f3f4f5f6f7f8f9fa',
    ),
  },
];

/**
 * The place in the list is the symbol; symbols without a code are undefined.
 */
type Codes = readonly (readonly [code: number, length: number] | undefined)[];

/**
 * Codes of one length count upwards, and a zero bit is added when the length grows. For the first
 * DC table, symbol 0 gets 00, symbols 1 to 5 get 010 to 110, and symbol 6 gets 1110. A reader
 * rebuilds the same codes from the counts and values in the header.
 */
function codesOf({ counts, values }: HuffmanTable): Codes {
  const codes: [number, number][] = [];
  let code = 0;
  let next = 0;
  counts.forEach((count, index) => {
    for (let i = 0; i < count; i++) codes[values[next++] ?? 0] = [code++, index + 1];
    code <<= 1;
  });
  return codes;
}

const DC_CODES = DC.map(codesOf);
const AC_CODES = AC.map(codesOf);

/** cos((2x + 1) u pi / 16), scaled so that the transform needs no further factor. */
const WAVES = Float64Array.from({ length: 64 }, (_, index) => {
  const [x, u] = [index & 7, index >> 3];
  return Math.cos(((2 * x + 1) * u * Math.PI) / 16) * (u === 0 ? Math.SQRT1_2 : 1) * 0.5;
});

/** Replaces a block of 8 by 8 samples by its frequencies (a discrete cosine transform). */
function transform(block: Float64Array, rows: Float64Array): void {
  // Rows first, then columns: two passes of 8 products per value instead of 64 products at once.
  // The first pass only reads `block` and writes to `rows`, so the second can safely overwrite
  // `block`.
  for (let y = 0; y < 64; y += 8) {
    for (let u = 0; u < 8; u++) {
      let sum = 0;
      for (let x = 0; x < 8; x++) sum += (block[y + x] ?? 0) * (WAVES[u * 8 + x] ?? 0);
      rows[y + u] = sum;
    }
  }
  for (let u = 0; u < 8; u++) {
    for (let v = 0; v < 8; v++) {
      let sum = 0;
      for (let y = 0; y < 8; y++) sum += (rows[y * 8 + u] ?? 0) * (WAVES[v * 8 + y] ?? 0);
      block[v * 8 + u] = sum;
    }
  }
}

/**
 * Joins codes of different lengths into bytes, highest bit first. Between calls `#held` keeps the
 * fewer than 8 bits that do not yet fill a byte. `finish` must be the last call, since it fills up
 * that byte.
 */
class BitWriter {
  readonly #bytes: Buffer;
  #length = 0;
  #held = 0;
  #heldBits = 0;

  constructor(capacity: number) {
    // The buffer does not grow, so the capacity must also cover the zeros that are put in after
    // 0xff.
    this.#bytes = Buffer.alloc(capacity);
  }

  write(value: number, bits: number): void {
    // The mask cuts off anything above `bits`. With at most 7 bits held and 16 added, the sum
    // stays within the 32 bits of these operators.
    this.#held = (this.#held << bits) | (value & ((1 << bits) - 1));
    this.#heldBits += bits;
    while (this.#heldBits >= 8) {
      this.#heldBits -= 8;
      const byte = (this.#held >> this.#heldBits) & 0xff;
      this.#bytes[this.#length++] = byte;
      // The byte 0xff would begin a marker, so a zero follows it.
      if (byte === 0xff) this.#bytes[this.#length++] = 0;
      this.#held &= (1 << this.#heldBits) - 1;
    }
  }

  finish(): Buffer {
    // Fills the last byte with ones: with 3 bits held, 5 more are written. At most 7 are ever
    // needed, which is what 0x7f holds.
    if (this.#heldBits > 0) this.write(0x7f, 8 - this.#heldBits);
    return this.#bytes.subarray(0, this.#length);
  }
}

/**
 * A larger step keeps less detail. Quality 50 leaves the table as it is; 84 gives a scale of 32,
 * which turns a step of 16 into 5. The lower limit prevents division by zero at quality 100, the
 * upper one lets a step fit in a byte.
 */
const quantised = (table: readonly number[], quality: number) => {
  const scale = quality < 50 ? 5000 / quality : 200 - 2 * quality;
  return table.map((step) => Math.min(255, Math.max(1, Math.floor((step * scale + 50) / 100))));
};

/**
 * The length counts its own two bytes but not the marker: 14 bytes of content give 16.
 */
const segment = (mark: number, content: readonly number[]) => [
  0xff,
  mark,
  (content.length + 2) >> 8,
  (content.length + 2) & 0xff,
  ...content,
];

/**
 * `kind` has the table's number in its low half, and 1 in its high half for AC tables.
 */
const huffman = (kind: number, { counts, values }: HuffmanTable) =>
  segment(0xc4, [kind, ...counts, ...values]);

function header(width: number, height: number, tables: readonly (readonly number[])[]): Buffer {
  // Two bytes for each side, high byte first, so neither may exceed 65535.
  const size = [height >> 8, height & 0xff, width >> 8, width & 0xff];
  return Buffer.from([
    0xff,
    0xd8,
    ...segment(0xe0, [0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0]),
    ...tables.flatMap((table, index) => segment(0xdb, [index, ...ZIGZAG.map((place) => table[place] ?? 1)])),
    ...segment(0xc0, [8, ...size, 3, 1, 0x22, 0, 2, 0x11, 1, 3, 0x11, 1]),
    ...DC.flatMap((table, index) => huffman(index, table)),
    ...AC.flatMap((table, index) => huffman(0x10 | index, table)),
    ...segment(0xda, [3, 1, 0, 2, 0x11, 3, 0x11, 0, 63, 0]),
  ]);
}

/** Writes RGBA pixels; width and height must be multiples of 16. */
export function encodeJpeg(pixels: ArrayLike<number>, width: number, height: number, quality = 84): Buffer {
  const half = width >> 1;
  const luma = new Float64Array(width * height);
  const blue = new Float64Array(half * (height >> 1));
  const red = new Float64Array(half * (height >> 1));
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Four numbers for each pixel; the fourth, alpha, is not used.
      const at = (y * width + x) * 4;
      const [r = 0, g = 0, b = 0] = [pixels[at], pixels[at + 1], pixels[at + 2]];
      const light = 0.299 * r + 0.587 * g + 0.114 * b;
      // Moves 0 to 255 to around zero, which the transform expects.
      luma[y * width + x] = light - 128;
      // Four pixels, two by two, add to the same cell.
      const cell = (y >> 1) * half + (x >> 1);
      // The factors are a quarter of 0.564 and 0.713, so the sum over four pixels is already their
      // average. Grey gives 0, so no 128 is taken off here.
      blue[cell] = (blue[cell] ?? 0) + (b - light) * 0.141;
      red[cell] = (red[cell] ?? 0) + (r - light) * 0.17825;
    }
  }

  // The same steps go into the header and divide the frequencies; a reader multiplies by them, so
  // the two must not differ.
  const steps = [quantised(LUMA, quality), quantised(CHROMA, quality)];
  const out = new BitWriter(width * height * 3);
  const block = new Float64Array(64);
  const rows = new Float64Array(64);
  // The last first value of each part: brightness, blue and red. It lasts from block to block, so
  // blocks must be written in the order in which they are read.
  const before = [0, 0, 0];

  const writeBlock = (plane: Float64Array, stride: number, x: number, y: number, part: number) => {
    for (let row = 0; row < 8; row++) {
      const start = (y + row) * stride + x;
      for (let column = 0; column < 8; column++) block[row * 8 + column] = plane[start + column] ?? 0;
    }
    transform(block, rows);
    // Blue and red share tables, but each has its own entry in `before`.
    const kind = part === 0 ? 0 : 1;
    const step = steps[kind] ?? [];
    const value = (index: number) => {
      const place = ZIGZAG[index] ?? 0;
      return Math.round((block[place] ?? 0) / (step[place] ?? 1));
    };
    const write = (codes: Codes | undefined, run: number, amount: number) => {
      // How many bits the amount needs without its sign: 3 for both 5 and -5, none for 0.
      const bits = amount === 0 ? 0 : 32 - Math.clz32(Math.abs(amount));
      // The symbol joins the number of zeros skipped with the number of bits: 2 zeros before a 5
      // give 0x23.
      const [code, length] = codes?.[(run << 4) | bits] ?? [0, 0];
      out.write(code, length);
      // Negative amounts are moved up so that they begin with a zero bit: -5 in 3 bits becomes -5
      // + 8 - 1 = 2, written 010.
      if (bits > 0) out.write(amount < 0 ? amount + (1 << bits) - 1 : amount, bits);
    };

    const first = value(0);
    // Only the difference from the previous block of the same part is stored.
    write(DC_CODES[kind], 0, first - (before[part] ?? 0));
    before[part] = first;
    let run = 0;
    for (let index = 1; index < 64; index++) {
      const amount = value(index);
      if (amount === 0) {
        run++;
        continue;
      }
      // A symbol has room for at most 15 zeros. This one stands for 16 zeros, so a run of 20
      // writes it once and leaves 4.
      for (; run > 15; run -= 16) write(AC_CODES[kind], 15, 0);
      write(AC_CODES[kind], run, amount);
      run = 0;
    }
    // Symbol 0 says that the rest of the block is zero. If the last value is not zero, the block
    // is already full and no end is written.
    if (run > 0) write(AC_CODES[kind], 0, 0);
  };

  // Each square of 16 by 16 pixels gives four blocks of brightness, then one each of blue and red.
  // The header announces this order and the half resolution, and it is why both sides must be
  // multiples of 16.
  for (let y = 0; y < height; y += 16) {
    for (let x = 0; x < width; x += 16) {
      for (const [dx, dy] of [
        [0, 0],
        [8, 0],
        [0, 8],
        [8, 8],
      ] as const)
        writeBlock(luma, width, x + dx, y + dy, 0);
      writeBlock(blue, half, x >> 1, y >> 1, 1);
      writeBlock(red, half, x >> 1, y >> 1, 2);
    }
  }
  // The two last bytes are the marker that ends the picture.
  return Buffer.concat([header(width, height, steps), out.finish(), Buffer.from([0xff, 0xd9])]);
}
