/**
 * Makes the templates of exported pages: the editor's own page in one file each, with places for a map. An export fills
 * those (`src/exchange/viewerPages`).
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { build, type InlineConfig, type Plugin } from 'vite';
import { fill } from '../../src/exchange/viewerPages/placeholders.ts';

interface Template {
  readonly file: string;
  /** Viewer mode, as in the settings. */
  readonly mode: 2 | 4 | 5;
}

const TEMPLATES: readonly Template[] = [
  { file: 'GlassenBig.html', mode: 2 },
  { file: 'TessalyFreeBig.html', mode: 4 },
  { file: 'TessalySocialBig.html', mode: 5 },
];

const PAGE = 'src/page/editor.html';
const ENTRY = 'virtual:exported';

const inBase64 = (content: string | Uint8Array): string => Buffer.from(content).toString('base64');

/** What the editor would load later, and no exported page needs; `richText` edits notes. */
const LEFT_OUT = /\/(?:space\/module|sharing\/session|photo\/cutOut)\.ts$/;
const LEFT_OUT_OF_VIEWERS = /\/(?:space\/module|sharing\/session|photo\/cutOut|notes\/richText)\.ts$/;

/** The scripts that the editor's page names, in its order, with the profile of exported pages; then the start. */
function entryFor(page: string, themes: string | undefined): string {
  const scripts = [...page.matchAll(/<script src="\/scripts\/(\w+)\.js">/g)].map(([, name = '']) =>
    name === 'profileBrowser' ? 'profileExported' : name,
  );
  const paths = [
    'src/page/styles/page.css',
    ...scripts.map((name) => `src/shell/scripts/${name}.ts`),
    'src/page/main.ts',
    'src/shell/exportedPage.ts',
  ];
  const imports = paths.map((path) => `import ${JSON.stringify(resolve(path))};`);
  if (themes) imports.splice(scripts.length + 1, 0, `import ${JSON.stringify(THEMES)};`);
  return imports.join('\n');
}

const THEMES = 'virtual:themes';

function parts(mode: Template['mode'], page: string, themes: string): Plugin {
  const isViewer = mode === 2;
  const leftOut = isViewer ? LEFT_OUT_OF_VIEWERS : LEFT_OUT;
  return {
    name: 'exported-page',
    enforce: 'pre',
    // The build tool takes an entry for a file.
    resolveId: (id) => [ENTRY, THEMES].find((name) => id.endsWith(name)),
    load(id) {
      if (id === ENTRY) return entryFor(page, isViewer ? undefined : themes);
      if (id === THEMES) return `globalThis.orvella.themePictures = ${themes};`;
      return leftOut.test(id) ? 'throw new Error("This page comes without it.");' : undefined;
    },
  };
}

/** One classic script and one style sheet for everything. */
async function bundle(entry: string, plugins: Plugin[] = []): Promise<{ script: string; styles: string }> {
  const config: InlineConfig = {
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    plugins,
    build: {
      write: false,
      assetsInlineLimit: Number.POSITIVE_INFINITY,
      cssCodeSplit: false,
      lib: { entry, formats: ['iife'], name: 'tessaly', fileName: 'page' },
    },
  };
  const [result] = [await build(config)].flat();
  if (!result || !('output' in result)) throw new Error('The build gave no files');
  let script = '';
  let styles = '';
  for (const file of result.output) {
    if (file.type === 'chunk') script += file.code;
    else if (file.fileName.endsWith('.css')) styles += file.source;
  }
  return { script, styles };
}

/** The panel of map styles shows them, also where nobody can be asked for a picture. */
function themePictures(folder: string): string {
  const pictures = readdirSync(folder).map((name) => [
    name.replace('.png', ''),
    `data:image/png;base64,${inBase64(readFileSync(join(folder, name)))}`,
  ]);
  return JSON.stringify(Object.fromEntries(pictures));
}

/** The elements of the editor's page, without its scripts. */
const bodyOf = (page: string): string =>
  page
    .replace(/^.*<body>/s, '')
    .replace(/<div id="beginning".*?<\/div>/s, '')
    .replace(/<!--.*?-->|<script.*?<\/script>|<\/body>.*$/gs, '')
    .replace(/\n\s*/g, '\n')
    .trim();

export async function buildTemplates(output: string, pictures: string): Promise<void> {
  const page = readFileSync(PAGE, 'utf8');
  const layout = readFileSync('tools/templates/page.template', 'utf8');
  const themes = themePictures(join(pictures, 'global/ui/themes'));
  const beginning = /<style>(.*?)<\/style>/s.exec(page)?.[1] ?? '';
  const zipBe = await bundle(resolve('src/shell/scripts/zipbe.ts'));

  for (const { file, mode } of TEMPLATES) {
    const { script, styles } = await bundle(ENTRY, [parts(mode, page, themes)]);
    const empty = fill(layout, { mode: String(mode) });
    const filled = fill(empty, {
      // The empty rule ends the line above it, which is no style.
      tessalyglobalHEAD_3_: `{}${beginning}${styles}`,
      tessalyglobalHEAD_7_: zipBe.script,
      tessalyglobalBODY: inBase64(bodyOf(page)),
      tessalyglobalJS64: inBase64(zipSync({ 'page.js': strToU8(script) }, { level: 9 })),
      tessalyglobalClone: mode === 2 ? '' : inBase64(empty),
    });
    writeFileSync(join(output, file), filled);
  }
}
