import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';

/** Entry points of pages and scripts, which nothing imports. */
const NEEDS_NO_IMPORT = [
  /^src\/ui\/(main|notes\/notesPage)\.ts$/,
  /^src\/shell\/(main|exportedPage|scripts\/\w+)\.ts$/,
  /\.d\.ts$/,
];

const isTest = (file: string) => /\.test\.ts$|\/testing\//.test(file);

/** Files that the editor offers to other programs say so in their first comment. Nothing here has to import them. */
const isForOthers = (file: string) =>
  /^\/\*\*[^/]*\b(hosts|other programs|other editions)\b/.test(readFileSync(file, 'utf8'));

/** Finds files that only tests import. Most often something new is missing in its table. */
export function checkUnused(): string[] {
  const files = ['src', 'tools', 'server'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .map((file) => join(folder, file))
      .filter((file) => file.endsWith('.ts') && !isTest(file)),
  );
  const used = new Set(
    files.flatMap((file) =>
      [...readFileSync(file, 'utf8').matchAll(/'(\.{1,2}\/[^']+\.ts)'/g)].map(([, path = '']) =>
        normalize(join(dirname(file), path)),
      ),
    ),
  );
  return files
    .filter((file) => file.startsWith('src') && !used.has(file))
    .filter((file) => !NEEDS_NO_IMPORT.some((name) => name.test(file)) && !isForOthers(file))
    .map((file) => `${file} is imported by nothing but tests`);
}
