/** Remembers from which sources each part of dist/ was built. */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const STAMPS = 'dist/.built';

/** Tests are no part of the product. */
const isSource = (path: string): boolean => !/\.test\.ts$|(^|\/)testing\//.test(path);

function filesIn(path: string): string[] {
  if (!existsSync(path)) return [];
  if (!statSync(path).isDirectory()) return [path];
  return readdirSync(path, { recursive: true, encoding: 'utf8' })
    .map((name) => join(path, name))
    .filter((file) => isSource(file) && statSync(file).isFile())
    .sort();
}

export function hashOf(sources: readonly string[]): string {
  const hash = createHash('sha256');
  for (const file of sources.flatMap(filesIn))
    hash.update(`${file}\0`).update(readFileSync(file)).update('\0');
  return hash.digest('hex');
}

/** The hash of the sources from which a part was built; undefined when it is missing. */
export function builtFrom(part: string, output: string): string | undefined {
  const stamp = join(STAMPS, part);
  return existsSync(output) && existsSync(stamp) ? readFileSync(stamp, 'utf8') : undefined;
}

export function markBuilt(part: string, hash: string): void {
  mkdirSync(STAMPS, { recursive: true });
  writeFileSync(join(STAMPS, part), hash);
}
