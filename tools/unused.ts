/*
 * Judges use by text alone, without parsing: a first pass over the code gathers import targets and
 * counts words, and a second reports what is left over in `src`. A name that also occurs in a
 * comment or a string therefore counts as used. Code in `tools` and `server` can use something but
 * is not reported itself.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';

/** Entry points of pages, scripts and other programs, which nothing imports. */
const NEEDS_NO_IMPORT = [
  /^src\/ui\/(main|notes\/notesPage)\.ts$/,
  /^src\/shell\/(main|exportedPage|toolkit|scripts\/\w+)\.ts$/,
  /\.d\.ts$/,
];

const isTest = (file: string) => /\.test\.ts$|\/testing\//.test(file);

const EXPORT = /^export (?:async |abstract )?(?:function\*?|const|class|interface|type|enum) (\w+)/gm;

/**
 * Relies on the formatting: methods are indented by two spaces, wrapped parameters by four, and
 * the opening brace ends the line.
 */
const METHOD =
  /^ {2}(?:(?:async|static|get|set) )*(\w+)(?:<.*>)?\((?:.*|(?:\n {4}.*)+\n {2})\)(?:: .+)? \{$/gm;

const TOOLKIT = 'src/shell/toolkit.ts';
/** Methods that keys, hosts and other programs call, besides all those in files that the toolkit names. */
const CALLED_FROM_OUTSIDE = [
  /\/(entryPoints|pageServices)\/|\/customProperties\.ts/,
  / (kb|orvella)_/,
  / (blockNotifications|currentZoom|encodeAndroid|get3DCamera|isCancelling|skewMapY|webMergeMap)$/,
];

/** Finds files, exports and methods that only tests use. Most often something new is missing in its table. */
export function checkUnused(): string[] {
  // This file is left out because names in its own patterns, such as currentZoom, would count as
  // uses.
  const codeByFile = new Map(
    ['src', 'tools', 'server']
      .flatMap((folder) =>
        readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
      )
      .filter((file) => file.endsWith('.ts') && !isTest(file) && file !== 'tools/unused.ts')
      .map((file) => [file, readFileSync(file, 'utf8')]),
  );
  const used = new Set<string>();
  const whole = new Set<string>();
  const inToolkit = new Set<string>();
  const words = new Map<string, number>();
  for (const [file, code] of codeByFile) {
    for (const [, star, path = ''] of code.matchAll(/(\* from )?'(\.{1,2}\/[^']+\.ts)'/g)) {
      // For example, './a.ts' in src/ui/b.ts becomes src/ui/a.ts, the form of the keys in
      // codeByFile.
      const target = normalize(join(dirname(file), path));
      used.add(target);
      if (star) whole.add(target);
      if (file === TOOLKIT) inToolkit.add(target);
    }
    for (const [word] of code.matchAll(/\w+/g)) words.set(word, (words.get(word) ?? 0) + 1);
  }
  return [...codeByFile].flatMap(([file, code]) => {
    if (!file.startsWith('src') || NEEDS_NO_IMPORT.some((name) => name.test(file))) return [];
    if (!used.has(file)) return [`${file} is imported by nothing but tests`];
    const exports = whole.has(file) ? [] : [...code.matchAll(EXPORT)];
    const methods = inToolkit.has(file) ? [] : [...code.matchAll(METHOD)];
    // Path and name are joined by a space, so a pattern that starts with a space tests the
    // method's name and one with slashes the path.
    const own = methods.filter(([, name]) => !CALLED_FROM_OUTSIDE.some((one) => one.test(`${file} ${name}`)));
    // The declaration itself counts once, so a count of 1 means that the word occurs nowhere else.
    return [...exports, ...own]
      .filter(([, name = '']) => words.get(name) === 1)
      .map(([, name]) => `${name} in ${file} is used by nothing but tests`);
  });
}
