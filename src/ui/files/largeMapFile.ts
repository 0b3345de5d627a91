/** Map files with many photos are too large for one request. This module loads when such a file is opened. */
import { unzipSync, zipSync } from 'fflate';
import { sendPicture } from './pictureUpload.ts';

const PICTURE = /^pictures\/([^/.]+)\./;

/** Sends the service the pictures one by one. Returns the file without them. */
export async function sendPicturesOf(file: Blob): Promise<Blob> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const pictures: string[] = [];
  const others = unzipSync(bytes, { filter: ({ name }) => !PICTURE.test(name) || pictures.push(name) < 0 });
  for (const path of pictures) {
    const [, id = ''] = PICTURE.exec(path) ?? [];
    const unpacked = unzipSync(bytes, { filter: ({ name }) => name === path });
    // One that is refused must not keep the map from opening.
    await sendPicture(new Blob([unpacked[path] ?? '']), 'images', id);
  }
  return new Blob([zipSync(others)]);
}
