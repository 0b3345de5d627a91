/** Puts compressed copies beside the files that gain by it; the service sends them to browsers that can read them. */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';

const GAINS = /\.(?:css|html|js|json|svg)$/;
/** Smaller files travel in one packet as they are. */
const SMALLEST = 1000;

const COPIES = { '.br': promisify(brotliCompress), '.gz': promisify(gzip) };

export async function compressFiles(folder: string): Promise<void> {
  const files = (await readdir(folder, { recursive: true })).filter((file) => GAINS.test(file));
  await Promise.all(
    files.map(async (file) => {
      const path = join(folder, file);
      const content = await readFile(path);
      if (content.length < SMALLEST) return;
      for (const [ending, compress] of Object.entries(COPIES)) {
        await writeFile(path + ending, await compress(content));
      }
    }),
  );
}
