/** Heads and shoulders, alone and in groups. */
import { palette } from './palette.ts';

interface Figure {
  readonly female?: boolean;
  readonly shirt: string;
  readonly skin?: string;
  readonly hair?: string;
}

/** A person 70 wide and 90 high with the top left corner at (x, y). */
export function person(look: Figure, x = 15, y = 5, scale = 1): string {
  // The default for `hair` reads `female`, so `female` has to stand before it in this pattern.
  const { female = false, shirt, skin = '#f3c19c', hair = female ? '#6b3f22' : '#4a3426' } = look;
  // Later shapes cover earlier ones: this long hair comes first and lies behind shirt and neck,
  // while `front` comes last and falls over the face.
  const back = female
    ? `<path fill="${hair}" d="M13 24a22 22 0 0 1 44 0v26c0 4-6 6-10 6H23c-4 0-10-2-10-6z"/>`
    : '';
  const front = female
    ? `<path fill="${hair}" d="M17 27C15 10 25 4 35 4s21 6 18 23c-6-2-11-6-13-11c-5 6-13 10-23 11z"/>`
    : `<path fill="${hair}" d="M18 25C15 9 25 3 36 3c10 0 19 7 16 22c-3-3-4-6-5-9c-8 2-18 2-24-1c-2 3-3 7-5 10z"/>`;
  return (
    `<g transform="translate(${x} ${y}) scale(${scale})">${back}` +
    `<path fill="${shirt}" d="M0 90V80c0-15 10-23 24-25h22c14 2 24 10 24 25v10z"/>` +
    `<path fill="${skin}" d="M27 46h16v11a8 8 0 0 1-16 0z"/><path fill="#000" opacity=".1" d="M27 47h16v3c-4 4-12 4-16 0z"/>` +
    `<ellipse cx="35" cy="28" rx="17" ry="20" fill="${skin}"/>${front}</g>`
  );
}

/**
 * The outline is drawn 20 units wide, hence the division: a `size` of 28 scales it by 1.4.
 */
export const heart = (x: number, y: number, size: number) =>
  `<path transform="translate(${x} ${y}) scale(${size / 20})" fill="${palette.red}" d="M10 18C3 13 0 9 0 5.500A5.3 5.3 0 0 1 10 3a5.3 5.3 0 0 1 10 2.500C20 9 17 13 10 18z"/>`;

/**
 * The third figure is larger and comes last, so it stands in front of the two at the sides.
 */
export const group = (shirt: string) =>
  person({ female: true, shirt, skin: '#d99a6c', hair: '#3a2a20' }, 1, 12, 0.62) +
  person({ shirt, skin: '#f3c19c', hair: '#b5803f' }, 56, 12, 0.62) +
  person({ shirt, hair: '#4a3426' }, 21, 19, 0.83);

const MAN: Figure = { shirt: palette.blue };
const WOMAN: Figure = { female: true, shirt: palette.pink };

/**
 * Each figure is 0.74 * 70 = 51.8 wide, so the left one ends at 52.8 and the right one, starting
 * at 47, overlaps it slightly. `between` is drawn on top of both.
 */
export const pair = (left: Figure, right: Figure, between = '') =>
  person(left, 1, 22, 0.74) + person(right, 47, 22, 0.74) + between;

export const couple = (between = '') => pair(MAN, WOMAN, between);
export const men = () => pair(MAN, { shirt: palette.green, skin: '#c98b5e', hair: '#2e211a' });
export const women = () => pair(WOMAN, { female: true, shirt: palette.purple, hair: '#c98d3c' });

/**
 * The smallest figure is drawn last, so that it stands in front of the other two.
 */
export const family = () =>
  person(MAN, 0, 6, 0.72) +
  person(WOMAN, 49, 6, 0.72) +
  person({ shirt: palette.yellow, hair: '#8a5a2f' }, 30, 48, 0.54);
