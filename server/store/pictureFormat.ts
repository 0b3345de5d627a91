export interface PictureFormat {
  type: 'image/png' | 'image/jpeg';
  extension: 'png' | 'jpg';
  /** In pixels, as the picture is shown. */
  width: number;
  height: number;
}

const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG = Buffer.from([0xff, 0xd8]);

/** The type of a stored picture, by its first eight bytes. */
export function typeAtStart(bytes: Buffer): PictureFormat['type'] | undefined {
  if (bytes.equals(PNG)) return 'image/png';
  return bytes.subarray(0, 2).equals(JPEG) ? 'image/jpeg' : undefined;
}

/** Reads a picture's type and size from its bytes; names and declared types are not believed. */
export function readPictureFormat(bytes: Uint8Array): PictureFormat | undefined {
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    const format = data.subarray(0, 8).equals(PNG) ? readPng(data) : readJpeg(data);
    return format && format.width > 0 && format.height > 0 ? format : undefined;
  } catch (error) {
    if (error instanceof RangeError) return undefined; // The picture ends too early.
    throw error;
  }
}

function readPng(data: Buffer): PictureFormat | undefined {
  if (data.toString('latin1', 12, 16) !== 'IHDR') return undefined;
  return { type: 'image/png', extension: 'png', width: data.readUInt32BE(16), height: data.readUInt32BE(20) };
}

function readJpeg(data: Buffer): PictureFormat | undefined {
  if (data.readUInt16BE(0) !== 0xffd8) return undefined;
  let turned = false;
  for (let at = 2; ; ) {
    if (data.readUInt8(at) !== 0xff) return undefined;
    const marker = data.readUInt8(at + 1);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) {
      const height = data.readUInt16BE(at + 5);
      const width = data.readUInt16BE(at + 7);
      const size = turned ? { width: height, height: width } : { width, height };
      return { type: 'image/jpeg', extension: 'jpg', ...size };
    }
    const length = data.readUInt16BE(at + 2);
    if (marker === 0xe1) turned ||= isTurned(data.subarray(at + 4, at + 2 + length));
    // A fill byte stands alone before a marker.
    at += marker === 0xff ? 1 : 2 + length;
  }
}

/** Whether a camera's note says that the picture is shown turned by a quarter. */
function isTurned(note: Buffer): boolean {
  if (note.toString('latin1', 0, 4) !== 'Exif') return false;
  const tiff = note.subarray(6);
  const little = tiff.toString('latin1', 0, 2) === 'II';
  const word = (at: number) => (little ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at));
  const start = little ? tiff.readUInt32LE(4) : tiff.readUInt32BE(4);
  for (let entry = 0; entry < word(start); entry++) {
    const at = start + 2 + entry * 12;
    if (word(at) === 0x0112) return word(at + 8) >= 5;
  }
  return false;
}
