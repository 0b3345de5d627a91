/**
 * Checks that each folder imports only folders before it, that the page takes nothing but plain helpers from the core, and that
 * no files import each other in a circle.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative, resolve } from 'node:path';
import { FOLDERS, folderOf } from './lib/folders.ts';

const ROOT = 'src';

// Type-only imports leave no trace in the running program, so they are free in every direction.
const IMPORT =
  /(?:^|[\n;])\s*(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]\s*\)/g;

const withoutComments = (code: string) =>
  code.replace(/\/\*[\s\S]*?\*\//g, '').replace(/(^|\s)\/\/.*$/gm, '$1');

function importsOf(code: string): string[] {
  return [...withoutComments(code).matchAll(IMPORT)]
    .map((match) => match[1] ?? match[2] ?? '')
    .filter((path) => path.startsWith('.'));
}

/**
 * The files and folders that the page may import. It is a program of its own, which reaches the core by entry points and hooks;
 * both only share plain helpers and tables.
 */
const FOR_PAGE = [
  'ui/',
  'foundation/',
  // What is stored: the numbers of shapes and lines, formats of texts, links and the words of pictures.
  'model/records/',
  'model/properties/enums.ts',
  'model/properties/fontFormats.ts',
  // Which keys the map answers: the page has to leave them to it, and names them in its tips.
  'interaction/keyTable.ts',
  'interaction/input/keyNames.ts',
  // The files that menus offer to read and write. The code for it loads later, in the core.
  'importExport/formatTable.ts',
  // What the page's address says about the map to open.
  'shell/maps/route.ts',
];

const isTest = (path: string) => /\.test\.ts$|\/testing\//.test(path);

function findCircle(graph: Map<string, string[]>): string[] | undefined {
  const done = new Set<string>();
  const path: string[] = [];
  const visit = (file: string): string[] | undefined => {
    if (done.has(file)) return undefined;
    const at = path.indexOf(file);
    if (at >= 0) return [...path.slice(at), file];
    path.push(file);
    for (const next of graph.get(file) ?? []) {
      const circle = visit(next);
      if (circle) return circle;
    }
    path.pop();
    done.add(file);
    return undefined;
  };
  for (const file of graph.keys()) {
    const circle = visit(file);
    if (circle) return circle;
  }
  return undefined;
}

export function checkImports(): string[] {
  const faults: string[] = [];
  const graph = new Map<string, string[]>();
  const files = readdirSync(ROOT, { recursive: true, encoding: 'utf8' }).filter((f) => /\.ts$/.test(f));
  for (const file of files) {
    if (isTest(file)) continue;
    const folder = folderOf(file);
    if (!folder) {
      faults.push(`${file} stands in no folder`);
      continue;
    }
    const targets: string[] = [];
    for (const path of importsOf(readFileSync(join(ROOT, file), 'utf8'))) {
      const target = relative(resolve(ROOT), resolve(ROOT, dirname(file), path));
      const other = folderOf(normalize(target));
      if (!other) faults.push(`${file} imports ${path}, which stands in no folder`);
      else if (FOLDERS.indexOf(other) > FOLDERS.indexOf(folder)) {
        faults.push(`${file} (${folder}) must not import ${path} (${other})`);
      } else if (folder === 'ui' && !FOR_PAGE.some((path) => target.startsWith(path))) {
        faults.push(`${file} must reach ${path} by an entry point or a hook`);
      } else if (isTest(target)) faults.push(`${file} imports ${path}, which is for tests`);
      targets.push(target);
    }
    graph.set(file, targets);
  }
  const circle = findCircle(graph);
  if (circle) faults.push(`a circle of imports: ${circle.join(' → ')}`);
  return faults;
}
