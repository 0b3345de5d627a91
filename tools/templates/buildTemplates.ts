/**
 * Makes the templates of exported pages: the editor's own page in one file each, with places for a map. An export fills
 * those (`src/importExport/exportedPages`).
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { build, type InlineConfig, type Plugin } from 'vite';
import { fillTemplate } from '../../src/importExport/exportedPages/fillTemplate.ts';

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

const PAGE = 'src/ui/editor.html';
/** The date in each zip file, always the same, so that the same sources give the same file. */
const SOME_DAY = new Date(2000, 0);

/** What the editor loads later, and no exported page needs. */
const LEFT_OUT = ['space/module.ts', 'sharing/session.ts', 'photo/cutOut.ts'];
/** The editor of notes, which pages that only show a map don't need. */
const RICH_TEXT = 'notes/richText.ts';

const inBase64 = (content: string | Uint8Array): string => Buffer.from(content).toString('base64');

// Modules without a file: the plugin below makes their code.
const PROGRAM = 'virtual:program';
const THEMES = 'virtual:themes';

/** The scripts that the editor's page names, in its order, with the profile of exported pages; then the start. */
function programOf(page: string): string {
  const scripts = [...page.matchAll(/<script src="\/scripts\/(\w+)\.js">/g)].map(([, name = '']) =>
    name === 'profileBrowser' ? 'profileExported' : name,
  );
  const modules = [
    resolve('src/ui/styles/page.css'),
    ...scripts.map((name) => resolve(`src/shell/scripts/${name}.ts`)),
    THEMES,
    resolve('src/ui/main.ts'),
    resolve('src/shell/exportedPage.ts'),
  ];
  return modules.map((path) => `import ${JSON.stringify(path)};`).join('\n');
}

function partsOf(page: string, themes: string, leftOut: readonly string[]): Plugin {
  return {
    name: 'exported-page',
    enforce: 'pre',
    // Vite makes a path of an entry's name, so only the end is compared.
    resolveId: (id) => [PROGRAM, THEMES].find((name) => id.endsWith(name)),
    load(id) {
      if (id === PROGRAM) return programOf(page);
      if (id === THEMES) return `globalThis.orvella.themePictures = ${themes};`;
      const isLeftOut = leftOut.some((name) => id.endsWith(`/${name}`));
      return isLeftOut ? 'throw new Error("This page comes without it.");' : undefined;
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

/** The pictures for the panel of map styles, as data: exported pages have no service from which they could load them. */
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
  const icon = encodeURIComponent(readFileSync('src/ui/icon.svg', 'utf8'));
  const zipBe = await bundle(resolve('src/shell/scripts/zipbe.ts'));

  for (const { file, mode } of TEMPLATES) {
    const isEditor = mode !== 2;
    const parts = isEditor ? partsOf(page, themes, LEFT_OUT) : partsOf(page, '{}', [...LEFT_OUT, RICH_TEXT]);
    const { script, styles } = await bundle(PROGRAM, [parts]);
    const empty = fillTemplate(layout, { mode: String(mode), icon });
    const filled = fillTemplate(empty, {
      // The braces make an empty rule of the line above, which names a file. Otherwise, the first style would be lost with it.
      tessalyglobalHEAD_3_: `{}${beginning}${styles}`,
      tessalyglobalHEAD_7_: zipBe.script,
      tessalyglobalBODY: inBase64(bodyOf(page)),
      tessalyglobalJS64: inBase64(zipSync({ 'page.js': strToU8(script) }, { level: 9, mtime: SOME_DAY })),
      tessalyglobalClone: isEditor ? inBase64(empty) : '',
    });
    writeFileSync(join(output, file), filled);
  }
}
