/** Builds everything that the service serves, the service itself, and the module for other programs, into dist/. */
import { readdirSync } from 'node:fs';
import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { build, type InlineConfig, runnerImport } from 'vite';
import { buildLibraries } from './buildLibraries.ts';
import { compressFiles } from './lib/compress.ts';
import { replaceFolder } from './lib/replaceFolder.ts';
import { builtFrom, hashOf, markBuilt } from './lib/stamps.ts';
import { buildTemplates } from './templates/buildTemplates.ts';

const quiet: InlineConfig = {
  configFile: false,
  logLevel: 'error',
  // Without Vite's own step for TypeScript, the bundler reads it, and replaces members of enums by their numbers.
  oxc: false,
};

export const PAGE = 'editor.html';
/** The editor's page for native hosts: it loads other first settings. */
const HOST_PAGE = 'host.html';
/** The editor of notes alone, for native hosts. */
const NOTES_PAGE = 'notes.html';
/** Classic scripts that load before the modules; a host may replace each of them. */
const SCRIPTS = 'src/shell/scripts';
/** Libraries that the page for hosts loads at once. Other pages load them with the first map or file that needs them. */
const FOR_HOSTS = /\s*<script src="\/scripts\/(?:iconsMM|iconsFM|backgrounds)Library\.js"><\/script>/g;
/** The module for editing together. All maps of the service are shared, so none is shown before it has loaded. */
export const SHARING = /^session-.*\.js$/;
const PICTURES = 'tools/pictures/buildPictures.ts';
/** Replaces the large library with which `lib0` writes to the console in colours by its own plain version. */
const PLAIN_LOGGING = { 'lib0/logging': resolve('node_modules/lib0/logging.node.js') };
/** The pages of the version before an update, with their scripts: for those that are still open, and for a service that still runs. */
const BEFORE = 'dist/before';

interface Step {
  name: string;
  /** Files and folders that the result depends on. */
  sources: readonly string[];
  output: string;
  run(output: string): Promise<unknown>;
}

const DRAWN_FROM = [
  'tools/pictures',
  'src/foundation',
  'src/shapes',
  'src/model/properties',
  'src/ui/pictures',
];

/** In this order: templates contain pictures, and pages name scripts by their content. */
const STEPS: readonly Step[] = [
  { name: 'scripts', sources: ['src'], output: 'dist/scripts', run: buildScripts },
  { name: 'pictures', sources: DRAWN_FROM, output: 'dist/pictures', run: buildPictures },
  {
    name: 'page',
    sources: ['src', 'tools/templates', ...DRAWN_FROM],
    output: 'dist/page',
    run: buildPages,
  },
  {
    name: 'libraries',
    sources: ['src/model', 'tools/buildLibraries.ts'],
    output: 'dist/Libraries',
    run: buildLibraries,
  },
  { name: 'service', sources: ['server', 'src'], output: 'dist/server', run: buildService },
];

async function keepPages(pages: string): Promise<void> {
  await rm(BEFORE, { recursive: true, force: true });
  await rename(pages, BEFORE);
}

export const configOf = (page: string): InlineConfig => ({
  ...quiet,
  root: 'src/ui',
  resolve: { alias: PLAIN_LOGGING },
  build: {
    // Firefox and Safari never request a module again if it could not be loaded in advance.
    modulePreload: false,
    rollupOptions: { input: `src/ui/${page}` },
  },
});

async function buildPages(output: string): Promise<void> {
  // One by one, so that no page loads what only another one needs.
  for (const page of [PAGE, NOTES_PAGE]) {
    const config = configOf(page);
    await build({
      ...config,
      build: { ...config.build, outDir: resolve(output), emptyOutDir: page === PAGE },
    });
  }
  await askAgain(`${output}/assets`);
  const page = showAtOnce(await readFile(`${output}/${PAGE}`, 'utf8'));
  await writeFile(`${output}/${HOST_PAGE}`, page.replace('profileBrowser', 'profileAndroid'));
  const shared = page.replace('</head>', `  ${early(SHARING, `${output}/assets`)}\n  </head>`);
  await writeFile(
    `${output}/${PAGE}`,
    shared.replace(FOR_HOSTS, '').replace(/\/scripts\/\w+\.js/g, withHash),
  );
  await buildTemplates(output, 'dist/pictures');
}

/** If a module can't be loaded, requests it again by a new address: Firefox remembers the old one as missing. */
async function askAgain(folder: string): Promise<void> {
  for (const name of readdirSync(folder).filter((entry) => entry.endsWith('.js'))) {
    const code = await readFile(`${folder}/${name}`, 'utf8');
    const again = code.replace(
      /\bimport\((["'`]\.\/[\w-]+\.js["'`])\)/g,
      'import($1).catch(()=>import($1+"?"+Date.now()))',
    );
    await writeFile(`${folder}/${name}`, again);
  }
}

/** Moves the styles behind the first message, since browsers show nothing until the styles in a page's head have loaded. */
function showAtOnce(page: string): string {
  const [styles = ''] = /\s*<link rel="stylesheet"[^>]*>/.exec(page) ?? [];
  return page.replace(styles, '').replace(/<div id="beginning".*?<\/div>/s, (message) => message + styles);
}

/** Makes the browser load a module with the page. Otherwise it would do so only after the page's own scripts have run. */
function early(name: RegExp, folder: string): string {
  const file = readdirSync(folder).find((entry) => name.test(entry));
  if (!file) throw new Error(`No module is called ${name}`);
  return `<link rel="modulepreload" crossorigin href="/assets/${file}">`;
}

/** A browser keeps a script for good when its address changes with its content. */
const withHash = (address: string): string => `${address}?${hashOf([`dist${address}`]).slice(0, 8)}`;

async function buildScripts(output: string): Promise<void> {
  await Promise.all(
    readdirSync(SCRIPTS).map((entry) => {
      const name = basename(entry, '.ts');
      const lib = {
        entry: `${SCRIPTS}/${entry}`,
        formats: ['iife' as const],
        name,
        fileName: () => `${name}.js`,
      };
      return build({
        ...quiet,
        publicDir: false,
        build: { outDir: output, emptyOutDir: false, lib },
      });
    }),
  );
}

async function buildPictures(output: string): Promise<void> {
  const { module } = await runnerImport<{ buildPictures(folder: string): Promise<void> }>(resolve(PICTURES));
  await module.buildPictures(output);
}

async function buildService(output: string): Promise<void> {
  await build({
    ...quiet,
    publicDir: false,
    build: { ssr: 'server/main.ts', outDir: output, emptyOutDir: true, target: 'node20' },
  });
}

/** Builds what other programs import, as one file. */
export async function buildToolkit(output: string): Promise<void> {
  const lib = { entry: 'src/shell/toolkit.ts', formats: ['es' as const], fileName: () => 'tessaly.js' };
  await build({
    ...quiet,
    publicDir: false,
    build: { lib, outDir: output, sourcemap: true, rollupOptions: { output: { codeSplitting: false } } },
  });
}

/** Builds what is missing or out of date. */
export async function buildAll(): Promise<void> {
  for (const { name, sources, output, run } of STEPS) {
    const hash = hashOf([...sources, 'tools/build.ts', 'package-lock.json']);
    const before = builtFrom(name, output);
    if (before === hash) continue;
    console.log(`Building ${output}`);
    await replaceFolder(output, async (made) => {
      await run(made);
      await compressFiles(made);
      // If the build is interrupted from here on, the next one makes this part again, and keeps no pages from it.
      markBuilt(name, '');
      if (run === buildPages && before) await keepPages(output);
    });
    markBuilt(name, hash);
  }
}

export async function main(): Promise<void> {
  await buildAll();
  // Not in `buildAll`, since the service starts without it.
  await buildToolkit('dist/toolkit');
}
