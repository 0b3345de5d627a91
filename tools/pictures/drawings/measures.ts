/** Pictures that show how much: ratings, stars, progress. */
import { lettering } from './lettering.ts';
import { palette } from './palette.ts';

const REST = '#dbe1e8';

/** The point on a circle around (50, 50), a share of the way round from the top. */
function onCircle(share: number, radius: number): string {
  const angle = share * 2 * Math.PI - Math.PI / 2;
  return `${(50 + radius * Math.cos(angle)).toFixed(2)} ${(50 + radius * Math.sin(angle)).toFixed(2)}`;
}

const SCALE = [
  '#d83b41',
  '#e2563f',
  '#ea713c',
  '#ee8d36',
  '#e9a62f',
  '#c9ae35',
  '#9aad43',
  '#6ba652',
  '#47a05b',
  '#2f9e63',
];

/** A gauge from 0 to 9. */
export function rating(value: number): string {
  const color = SCALE[value] ?? palette.green;
  const share = value / 9;
  const full = `<circle cx="50" cy="50" r="40" fill="#fff" stroke="${value === 9 ? color : REST}" stroke-width="13"/>`;
  const part =
    value > 0 && value < 9
      ? `<path fill="none" stroke="${color}" stroke-width="13" stroke-linecap="round" d="M${onCircle(0, 40)}A40 40 0 ${share > 0.5 ? 1 : 0} 1 ${onCircle(share, 40)}"/>`
      : '';
  return full + part + lettering(String(value), 50, 50, 36, color);
}

function starAt(x: number, y: number, radius: number, color: string): string {
  const points = Array.from({ length: 10 }, (_, index) => {
    const angle = (index * Math.PI) / 5 - Math.PI / 2;
    const reach = index % 2 === 0 ? radius : radius * 0.5;
    return `${(x + reach * Math.cos(angle)).toFixed(2)} ${(y + reach * Math.sin(angle)).toFixed(2)}`;
  });
  return `<path fill="${color}" stroke="${color}" stroke-width="${radius * 0.22}" stroke-linejoin="round" d="M${points.join('L')}z"/>`;
}

const LIT = '#f9b52b';
const UNLIT = '#d3dae2';

/** Five stars in two rows, so that each is large enough to be seen in a small picture. */
export const stars = (count: number) =>
  [
    [18, 34],
    [50, 30],
    [82, 34],
    [34, 68],
    [66, 68],
  ]
    .map(([x = 0, y = 0], index) => starAt(x, y, 15.5, index < count ? LIT : UNLIT))
    .join('');

export const bigStar = (lit: boolean) => starAt(50, 54, 44, lit ? LIT : UNLIT);

/** A share of a task that is done, in percent. */
export function progress(percent: number): string {
  const ring = `<circle cx="50" cy="50" r="43" fill="#fff" stroke="${palette.green}" stroke-width="7"/>`;
  if (percent === 0) return ring;
  if (percent === 100) {
    return `<circle cx="50" cy="50" r="46" fill="${palette.green}"/><path fill="none" stroke="#fff" stroke-width="10" stroke-linecap="round" stroke-linejoin="round" d="M29 52l14 14l28-30"/>`;
  }
  const slice = `M50 50V16A34 34 0 ${percent > 50 ? 1 : 0} 1 ${onCircle(percent / 100, 34)}z`;
  return `${ring}<path fill="${palette.green}" d="${slice}"/>`;
}
