/** Contact sheets: all pictures of a library on one page, to look at them side by side. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Resvg } from '@resvg/resvg-js';

const COLUMNS = 16;
/** The side of a picture's square. */
const CELL = 84;

/** Lays the pictures of one folder out side by side, half on light ground and half on dark. */
function contactSheet(folder: string, file: string): void {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.png'))
    .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
  const height = CELL + 14;
  const pictures = names.map((name, index) => {
    const x = (index % COLUMNS) * CELL;
    const y = Math.floor(index / COLUMNS) * height;
    const data = readFileSync(join(folder, name)).toString('base64');
    const label = name.replace(/^.*\//, '').replace('.png', '').slice(-18);
    return (
      `<image x="${x + 8}" y="${y + 6}" width="${CELL - 16}" height="${CELL - 16}" href="data:image/png;base64,${data}"/>` +
      `<text x="${x + CELL / 2}" y="${y + CELL + 4}" font-size="8.5" text-anchor="middle">${label.replaceAll('&', '&amp;')}</text>`
    );
  });
  const rows = Math.ceil(names.length / COLUMNS);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${COLUMNS * CELL}" height="${rows * height}"><rect width="100%" height="100%" fill="#f4f5f7"/>${pictures.join('')}</svg>`;
  writeFileSync(file, new Resvg(svg, { font: { defaultFontFamily: 'DejaVu Sans' } }).render().asPng());
}

/** `node tools/run.mjs tools/pictures/sheets.ts FOLDER` writes one sheet for each library of the built product. */
export function main([out = 'dist']: string[]): void {
  const root = 'dist/pictures/global';
  for (const library of [
    'images',
    'icons',
    'iconsmm',
    'iconsfm',
    'thumbnails/backgroundImages',
    'ui/themes',
  ]) {
    contactSheet(join(root, library), join(out, `${library.replaceAll('/', '-')}.png`));
  }
}
