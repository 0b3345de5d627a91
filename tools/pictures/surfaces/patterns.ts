/** Flat backgrounds as markup; all of them repeat without a seam. */
import { businessPattern } from './business.ts';
import { around, svg } from './markup.ts';
import { hash } from './noise.ts';

type Motif = (ink: string) => string;

/** Small motifs for a tile of 240 by 240. */
const MOTIFS: readonly Motif[] = [
  (ink) => grid(40, (x, y) => `<circle cx="${x}" cy="${y}" r="4" fill="${ink}"/>`),
  (ink) =>
    `<path stroke="${ink}" stroke-width="9" fill="none" d="${lines((at) => `M${at - 250} 260L${at + 20} -10`, 30, 490)}"/>`,
  (ink) =>
    `<path stroke="${ink}" stroke-width="2" fill="none" d="${lines((at) => `M${at} 0v240M0 ${at}h240`, 24, 240)}"/>`,
  (ink) =>
    `<path stroke="${ink}" stroke-width="5" fill="none" d="${lines((at) => `M-20 ${at}${'q15-22 30 0t30 0'.repeat(5)}`, 24, 280)}"/>`,
  (ink) =>
    `<path stroke="${ink}" stroke-width="6" fill="none" d="${lines((at) => `M-30 ${at}${'l15-15l15 15'.repeat(10)}`, 24, 280)}"/>`,
  (ink) =>
    grid(
      60,
      (x, y) =>
        `<path fill="none" stroke="${ink}" stroke-width="3" d="M${x} ${y - 26}l26 26l-26 26l-26-26z"/><circle cx="${x}" cy="${y}" r="3.5" fill="${ink}"/>`,
    ),
];

/**
 * Draws at the centres of the cells, so each edge keeps a margin of half a step and two tiles side
 * by side keep the full step. With 40, the centres run 20, 60 and so on to 220, six each way. The
 * step must divide 240.
 */
function grid(step: number, draw: (x: number, y: number) => string): string {
  let content = '';
  for (let y = step / 2; y < 240; y += step) {
    for (let x = step / 2; x < 240; x += step) content += draw(x, y);
  }
  return content;
}

/**
 * Joins the path pieces for 0, step, 2 * step and so on below end. Waves and zigzags go on to 280,
 * since the line at 240 still reaches up into the tile and shows the crests that the line at 0
 * loses above the top edge.
 */
const lines = (draw: (at: number) => string, step: number, end: number) => {
  let path = '';
  for (let at = 0; at < end; at += step) path += draw(at);
  return path;
};

/**
 * The motif number wraps around: 17 draws 17 % 6 = 5, the diamonds. NaN or a negative number finds
 * no motif and leaves the bare ground.
 */
const tile = (ground: string, ink: string, motif: number) =>
  svg(240, 240, ground, MOTIFS[motif % MOTIFS.length]?.(ink) ?? '');

const GREYS = [
  ['#f4f5f6', '#e2e5e8'],
  ['#eceef0', '#e2e5e8'],
  ['#fafbfb', '#dde1e5'],
  ['#d9dde1', '#cdd2d7'],
  ['#8a929b', '#7f8790'],
  ['#3a4048', '#444b54'],
] as const;

/** Ground and ink of the plain colours "0" to "17". */
const COLORS = [
  ['#fbe4e1', '#f5cfca'],
  ['#fdeadb', '#f8d8be'],
  ['#fdf3d3', '#f7e5ab'],
  ['#eef5d8', '#dfebbb'],
  ['#dff3e4', '#c5e6ce'],
  ['#d9f2ef', '#bce4df'],
  ['#dceffa', '#c0e0f2'],
  ['#e2e8fb', '#cad5f5'],
  ['#ece4fa', '#dccff2'],
  ['#fae3f0', '#f2cbe1'],
  ['#c94f4c', '#be4441'],
  ['#df8537', '#d5792a'],
  ['#3f8f63', '#378357'],
  ['#2b8a91', '#237d84'],
  ['#3a74b8', '#3168aa'],
  ['#384a78', '#425587'],
  ['#6f539c', '#7a5fa8'],
  ['#2c313a', '#363c46'],
] as const;

const CLOUDED = [
  ['#eaf4fb', '#a9d3f2', '#cdeee4', '#f6ddea'],
  ['#fdf1e6', '#fbc9a6', '#f9e2a4', '#f5b9b9'],
  ['#eef8ec', '#b6e0b8', '#e4efab', '#a9dfd6'],
  ['#f4eefb', '#cdb7f0', '#f3c1dc', '#b9cbf5'],
  ['#21304d', '#2f5d8c', '#4b4a8f', '#1f7a84'],
  ['#3b2440', '#8a3d5f', '#5c3c8a', '#b3603f'],
] as const;

/** Soft clouds of colour that run into each other. */
function clouded([ground, ...inks]: readonly string[], seed: number): string {
  const [width, height] = [640, 640];
  // Both stops have the same colour and only the opacity falls, so a cloud fades into what lies
  // below it without a hard rim.
  const stops = inks.map(
    (ink, index) =>
      `<radialGradient id="c${index}"><stop offset="0" stop-color="${ink}"/><stop offset="1" stop-color="${ink}" stop-opacity="0"/></radialGradient>`,
  );
  let clouds = '';
  for (let index = 0; index < 9; index++) {
    const [x, y] = [hash(index, 1, seed) * width, hash(index, 2, seed) * height];
    // Clouds take the inks in turn: with three inks, clouds 0, 3 and 6 share the gradient c0.
    clouds += `<circle cx="${x}" cy="${y}" r="${190 + hash(index, 3, seed) * 130}" fill="url(#c${index % inks.length})"/>`;
  }
  return svg(width, height, ground ?? '', `<defs>${stops.join('')}</defs>${around(width, height, clouds)}`);
}

/** Markup of a flat background by its group and name; undefined for a painted surface. */
export function patternFor(group: string, name: string): string | undefined {
  // The first run of digits counts, wherever it stands: color12 gives 12. A name without digits
  // gives NaN, which misses in each colour list, so the list's first entry is used.
  const number = Number(/\d+/.exec(name)?.[0]);
  if (group === 'Greyscale') {
    const [ground, ink] = GREYS[number - 1] ?? GREYS[0];
    return tile(ground, ink, number - 1);
  }
  // Has to come before the plain colours, which have the same group and would take these names
  // too.
  if (group === 'Color' && name.startsWith('color'))
    return clouded(CLOUDED[number - 1] ?? CLOUDED[0], 200 + number);
  if (group === 'Color') {
    // Plain colours count from 0, while greys and clouded grounds count from 1; hence no
    // subtraction here.
    const [ground, ink] = COLORS[number] ?? COLORS[0];
    return tile(ground, ink, number);
  }
  if (group === 'Miscellaneous') return businessPattern(number);
  return undefined;
}
