/**
 * Makes every picture that the built-in libraries promise. Finished pictures are kept by what they show,
 * so a second build only puts them in place.
 */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { availableParallelism } from 'node:os';
import { dirname, extname, join } from 'node:path';
import { allPictures, type PictureRecipe } from './pictureList.ts';

const CACHE = 'node_modules/.cache/tessaly-pictures';

/** Below this number of new pictures, starting helpers takes longer than drawing. */
const FEW = 100;

// A part of each stored picture's name, so that pictures by older drawing code are not used again.
const drawingCode = createHash('sha1');
for (const name of ['render', 'png', 'jpeg']) drawingCode.update(readFileSync(`tools/pictures/${name}.ts`));

const fileOf = ({ recipe, path }: PictureRecipe) =>
  join(CACHE, drawingCode.copy().update(recipe).digest('hex') + extname(path));

/** Pictures that are not in the store yet, each only once. */
function missing(pictures: readonly PictureRecipe[]): Map<string, PictureRecipe> {
  return new Map(
    pictures.map((picture) => [fileOf(picture), picture] as const).filter(([file]) => !existsSync(file)),
  );
}

async function make(pictures: Iterable<[file: string, picture: PictureRecipe]>): Promise<void> {
  for (const [file, picture] of pictures) {
    const content = await picture.make();
    // Written aside first, so that an interrupted build leaves no half picture.
    writeFileSync(`${file}.${process.pid}`, content);
    renameSync(`${file}.${process.pid}`, file);
  }
}

function startHelper(share: number, shares: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const args = ['tools/run.mjs', 'tools/pictures/buildPictures.ts', `${share}/${shares}`];
    const helper = spawn(process.execPath, args, { stdio: 'inherit' });
    helper.on('error', reject);
    helper.on('exit', (code) => (code === 0 ? resolve() : reject(new Error('A picture helper failed'))));
  });
}

function putInPlace(file: string, target: string): void {
  rmSync(target, { force: true });
  try {
    linkSync(file, target);
  } catch {
    copyFileSync(file, target);
  }
}

/** Makes the pictures below `<outFolder>/global/`. */
export async function buildPictures(outFolder: string): Promise<void> {
  mkdirSync(CACHE, { recursive: true });
  const pictures = allPictures();
  const fresh = missing(pictures);
  if (fresh.size > FEW) {
    console.log(`Drawing ${fresh.size} pictures, which takes about a minute the first time`);
    const helpers = Math.max(1, Math.min(6, availableParallelism() - 1));
    await Promise.all(Array.from({ length: helpers }, (_, share) => startHelper(share, helpers)));
  }
  await make(missing(pictures));

  const folders = new Set(pictures.map(({ path }) => dirname(path)));
  for (const folder of folders) mkdirSync(join(outFolder, 'global', folder), { recursive: true });
  for (const picture of pictures) putInPlace(fileOf(picture), join(outFolder, 'global', picture.path));
}

/** `buildPictures.ts FOLDER` builds; `buildPictures.ts 2/6` makes the third of six shares of what is missing. */
export async function main([target = 'dist/pictures']: string[]): Promise<void> {
  const [, share, shares] = /^(\d+)\/(\d+)$/.exec(target) ?? [];
  if (!share) return buildPictures(target);
  // The share goes by the file's name, since other helpers may have finished some files already.
  const mine = (file: string) =>
    Number.parseInt(file.slice(CACHE.length + 1, CACHE.length + 9), 16) % Number(shares);
  await make([...missing(allPictures())].filter(([file]) => mine(file) === Number(share)));
}
