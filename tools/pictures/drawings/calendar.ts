/** Calendar sheets: days, weeks, months and plain ones. */
import { lettering } from './lettering.ts';
import { palette } from './palette.ts';

const INK = '#2b3444';

/**
 * Draws paper, head band, rings and then `content`, so content lies on top. The band ends at y 35
 * (12 + 13 + 10), and text centred at 64 sits in the paper below it.
 */
function sheet(head: string, paper: string, content: string): string {
  return (
    `<rect x="9" y="13" width="82" height="80" rx="13" fill="${paper}" stroke="#c3ccd7" stroke-width="2.5"/>` +
    `<path fill="${head}" d="M22 12h56a13 13 0 0 1 13 13v10H9V25a13 13 0 0 1 13-13z"/>` +
    `<path stroke="${INK}" stroke-width="6" stroke-linecap="round" d="M31 7v12M69 7v12"/>${content}`
  );
}

export const day = (number: number) => sheet(palette.red, '#fff', lettering(String(number), 50, 64, 41, INK));

/**
 * The W at y 24.5 falls inside the head band, hence white.
 */
export const week = (number: number) =>
  sheet(
    palette.teal,
    '#e3f4f4',
    lettering('W', 50, 24.5, 13, '#fff') + lettering(String(number), 50, 64, 41, '#0c5f66'),
  );

export const month = (name: string) =>
  sheet(palette.blue, '#fff', lettering(name.toUpperCase(), 50, 64, 23, '#1d4f94'));

/** A sheet with its days as squares, one of them marked. */
export function monthSheet(head: string, marked: string): string {
  let squares = '';
  // Four columns by three rows. Index 6 is column 2, row 1, so the marked square stands at x 52.5,
  // y 58.5. The columns span 18.5 to 81.5, leaving 9.5 on either side of the paper.
  for (let index = 0; index < 12; index++) {
    const x = 18.5 + (index % 4) * 17;
    const y = 43 + Math.floor(index / 4) * 15.5;
    squares += `<rect x="${x}" y="${y}" width="12" height="10.5" rx="3" fill="${index === 6 ? marked : '#cdd5df'}"/>`;
  }
  return sheet(head, '#fff', squares);
}
