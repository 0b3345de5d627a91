/** Signs on a coloured ground: tiles, discs, coins, buttons. All drawings fill a box of 100 by 100. */
import { glyph } from '../sets.ts';
import { lettering } from './lettering.ts';
import { palette } from './palette.ts';

const WHITE = '#ffffff';

/** A white drawing on a rounded tile, a dark one where white would be too faint. */
export const tile = (name: string, color: string) =>
  `<rect x="5" y="5" width="90" height="90" rx="24" fill="${color}"/>` +
  glyph(name, 18, 18, 64, color === palette.yellow ? '#5c4300' : WHITE, 2.3);

const disc = (color: string) => `<circle cx="50" cy="50" r="45" fill="${color}"/>`;

export const discWith = (name: string, color: string) => `${disc(color)}${glyph(name, 19, 19, 62, WHITE, 3)}`;

export const number = (value: number, color: string) =>
  `${disc(color)}${lettering(String(value), 50, 50, value > 9 ? 40 : 48, WHITE)}`;

/** A solid white drawing on a dark disc; the light rim keeps it apart from dark maps. */
export const blackSign = (name: string) =>
  `<circle cx="50" cy="50" r="46" fill="${palette.black}" stroke="${WHITE}" stroke-width="3"/>${glyph(`${name}-filled`, 21, 21, 58, WHITE)}`;

/** A dark line drawing on a white disc. */
export const monoSign = (name: string) =>
  `<circle cx="50" cy="50" r="45" fill="${WHITE}" stroke="${palette.black}" stroke-width="4.5"/>${glyph(name, 21, 21, 58, palette.black, 1.9)}`;

export const coin = (sign: string) =>
  `<circle cx="50" cy="50" r="46" fill="#d98a12"/><circle cx="50" cy="48" r="44" fill="#f7b733"/>` +
  `<circle cx="50" cy="48" r="35" fill="#fcd162"/>${glyph(sign, 22, 20, 56, '#8a5607', 2.6)}`;

export const button = (color: string) =>
  `<circle cx="50" cy="50" r="46" fill="${palette.black}"/><circle cx="50" cy="50" r="38" fill="${color}"/>` +
  `<ellipse cx="50" cy="34" rx="23" ry="13" fill="${WHITE}" opacity=".35"/>`;

/** A traffic light with one lamp lit: 0 red, 1 yellow, 2 green. */
export function trafficLight(lit: number): string {
  const lamps = [palette.red, palette.yellow, '#35b878'].map(
    (color, index) =>
      `<circle cx="50" cy="${23 + index * 27}" r="11.5" fill="${index === lit ? color : '#4c586b'}"/>`,
  );
  return `<rect x="28" y="4" width="44" height="92" rx="16" fill="${palette.black}"/>${lamps.join('')}`;
}

export const flag = (color: string) =>
  `<path fill="${color}" d="M24 13c14-8 24 6 38 2c8-2 14-5 22-6v44c-8 1-14 4-22 6c-14 4-24-9-38-2z"/>` +
  `<path fill="#000" opacity=".12" d="M62 15c8-2 14-5 22-6v44c-8 1-14 4-22 6z"/>` +
  `<rect x="16" y="5" width="9" height="90" rx="4.5" fill="#7b6a58"/>`;
