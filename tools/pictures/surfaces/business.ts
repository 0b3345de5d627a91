/** Backgrounds for talks and reports: ten drawings in three colour schemes. */
import { around, svg } from './markup.ts';
import { hash } from './noise.ts';

/**
 * The patterns count on these numbers: cells of 80, 40 and 20 divide both sides, and the columns
 * of 30 divide the width, so rows and columns come out even at the edges.
 */
const WIDE = 960;
const HIGH = 640;

interface Scheme {
  readonly ground: string;
  readonly inks: readonly [string, string, string];
}

const SCHEMES: readonly Scheme[] = [
  { ground: '#eef4fa', inks: ['#2f7de1', '#7db4ee', '#c3dcf6'] },
  { ground: '#173050', inks: ['#4aa3e8', '#2c6ca8', '#224f7e'] },
  { ground: '#f3f7f1', inks: ['#2f9e63', '#8fcaa5', '#cfe7d6'] },
];

type Business = (scheme: Scheme, seed: number) => string;

/**
 * A number for one property of one shape: `index` picks the shape and `part` the property, so
 * place, size and colour of a shape do not hang together.
 */
const at = (seed: number, index: number, part: number) => hash(index, part, seed);

/** The height of a wave at `x`. It repeats after the tile's width. */
function wave(seed: number, index: number, x: number): number {
  const turn = (x / WIDE) * 2 * Math.PI;
  // The two sines run once and twice over the width, which makes both ends meet. The height stays
  // within 46 + 22 = 68 of the middle.
  return Math.sin(turn + at(seed, index, 1) * 6) * 46 + Math.sin(turn * 2 + at(seed, index, 2) * 6) * 22;
}

const curve = (height: (x: number) => number, step = 16) => {
  const points: string[] = [];
  // The step has to divide 960, or the curve would stop short of the right edge: 16 gives 61
  // points, 80 gives 13. The caller puts the first "M" before the text.
  for (let x = 0; x <= WIDE; x += step) points.push(`${x} ${height(x).toFixed(1)}`);
  return points.join('L');
};

const BUSINESS: readonly Business[] = [
  // Bands of waves.
  ({ inks }, seed) =>
    [2, 1, 0, 1, 2]
      .map((ink, index) => {
        const middle = 210 + index * 55;
        const upper = curve((x) => middle + wave(seed, index, x) - 34);
        // The lower edge must run from right to left to close the band. Heights are taken at WIDE
        // - x and the points then mirrored: x = 16 becomes the point at 944, with the wave's
        // height at 944.
        const lower = curve((x) => middle + wave(seed, index + 5, WIDE - x) + 34)
          .split('L')
          .map((point) => `${WIDE - Number(point.split(' ')[0])} ${point.split(' ')[1]}`)
          .join('L');
        return `<path fill="${inks[ink as 0]}" fill-opacity=".55" d="M${upper}L${lower}z"/>`;
      })
      .join(''),
  // Points joined to their neighbours.
  ({ inks }, seed) => {
    const points: [number, number][] = [];
    for (let row = 0; row < 6; row++) {
      for (let column = 0; column < 9; column++) {
        const index = row * 9 + column;
        // Each point stays within the middle 60 percent of its cell, so points do not clump at the
        // borders of cells.
        points.push([
          (column + 0.2 + at(seed, index, 1) * 0.6) * (WIDE / 9),
          (row + 0.2 + at(seed, index, 2) * 0.6) * (HIGH / 6),
        ]);
      }
    }
    let drawn = '';
    points.forEach(([x, y], index) => {
      for (const [a, b] of points.slice(index + 1).concat(points.slice(0, index + 1))) {
        // Neighbours are also sought in the eight tiles around, so lines run on across the edges.
        // Each line is found from both of its ends, which draws the half on either side of an
        // edge.
        for (const dx of [-WIDE, 0, WIDE]) {
          for (const dy of [-HIGH, 0, HIGH]) {
            const far = Math.hypot(a + dx - x, b + dy - y);
            // The lower bound leaves out the point itself. Lines fade with length: 100 apart gives
            // an opacity of 0.50, and from 165 on nothing is drawn.
            if (far > 1 && far < 165)
              drawn += `<path stroke="${inks[1]}" stroke-width="2" stroke-opacity="${(1 - far / 200).toFixed(2)}" d="M${x} ${y}L${a + dx} ${b + dy}"/>`;
          }
        }
      }
    });
    const dots = points.map(
      ([x, y], index) =>
        `<circle cx="${x}" cy="${y}" r="${3 + at(seed, index, 4) * 5}" fill="${inks[index % 4 === 0 ? 0 : 1]}"/>`,
    );
    return drawn + dots.join('');
  },
  // Honeycomb with some cells filled.
  ({ inks }, seed) => {
    let cells = '';
    const [across, down] = [WIDE / 12, HIGH / 8];
    for (let row = 0; row < 8; row++) {
      for (let column = 0; column < 12; column++) {
        const shade = at(seed, row * 12 + column, 1);
        // Every second row is shifted by half a cell, 40. The number of rows must stay even for
        // the last row to fit the first of the next tile.
        const [x, y] = [(column + (row % 2) / 2) * across, row * down];
        const [w, h] = [across / 2 - 3, down / 3];
        // Up to 0.6 a cell stays empty; then come the third ink, the second above 0.76 and the
        // first above 0.9.
        const fill = shade > 0.6 ? inks[shade > 0.9 ? 0 : shade > 0.76 ? 1 : 2] : 'none';
        cells += `<path fill="${fill}" stroke="${inks[2]}" stroke-width="2" d="M${x} ${y - h * 1.9}l${w} ${h}v${h * 1.8}l${-w} ${h}l${-w} ${-h}v${-h * 1.8}z"/>`;
      }
    }
    return around(WIDE, HIGH, cells);
  },
  // Facets.
  ({ ground, inks }, seed) => {
    const [across, down] = [12, 8];
    const corner = (column: number, row: number) => {
      // The shift of a corner is looked up with column and row wrapped round, while its place is
      // not. Column 12 is thus moved just like column 0, and the facets fit at the edges.
      // Neighbouring cells work out shared corners again and must get the same result.
      const [c, r] = [column % across, row % down];
      const index = r * across + c;
      return `${((column + (at(seed, index, 1) - 0.5) * 0.7) * WIDE) / across} ${((row + (at(seed, index, 2) - 0.5) * 0.7) * HIGH) / down}`;
    };
    let facets = '';
    for (let row = 0; row < down; row++) {
      for (let column = 0; column < across; column++) {
        const [a, b, c, d] = [
          corner(column, row),
          corner(column + 1, row),
          corner(column + 1, row + 1),
          corner(column, row + 1),
        ];
        // Each cell is cut along the diagonal from a to c, and each half gets its own shade.
        for (const [index, triangle] of [`${a}L${b}L${c}`, `${a}L${c}L${d}`].entries()) {
          const shade = at(seed, row * across + column, 3 + index);
          facets += `<path fill="${inks[shade > 0.5 ? 1 : 2]}" fill-opacity="${(0.15 + shade * 0.65).toFixed(2)}" stroke="${ground}" stroke-width=".6" d="M${triangle}z"/>`;
        }
      }
    }
    return around(WIDE, HIGH, facets);
  },
  // Columns that rise from the middle to both sides.
  ({ inks }, seed) => {
    let columns = '';
    for (let index = 0; index < 32; index++) {
      // The wave adds at most 68 * 2.2, about 150, so that neighbouring columns rise and fall
      // together; the last part makes them uneven.
      const tall = 40 + Math.abs(wave(seed, 1, index * 30)) * 2.2 + at(seed, index, 3) * 90;
      columns += `<rect x="${index * 30 + 5}" y="${HIGH / 2 - tall}" width="20" height="${tall * 2}" rx="10" fill="${inks[(index % 3) as 0]}" fill-opacity=".8"/>`;
    }
    return columns;
  },
  // Discs of light.
  ({ inks }, seed) => {
    let discs = '';
    for (let index = 0; index < 34; index++) {
      // Squaring favours small discs: 0.5 gives a radius of 41.5, not 69.
      const radius = 14 + at(seed, index, 3) ** 2 * 110;
      discs += `<circle cx="${at(seed, index, 1) * WIDE}" cy="${at(seed, index, 2) * HIGH}" r="${radius}" fill="${inks[(index % 3) as 0]}" fill-opacity="${(0.12 + at(seed, index, 4) * 0.3).toFixed(2)}"/>`;
    }
    return around(WIDE, HIGH, discs);
  },
  // Slanted ribbons.
  ({ inks }, seed) => {
    let ribbons = '';
    for (let index = 0; index < 12; index++) {
      const [x, width] = [index * 80, 14 + at(seed, index, 1) * 52];
      ribbons += `<path fill="${inks[(index % 3) as 0]}" fill-opacity="${(0.25 + at(seed, index, 2) * 0.5).toFixed(2)}" d="M${x} 0h${width}l-${HIGH} ${HIGH}h-${width}z"/>`;
    }
    // The slant crosses two thirds of the width, so three tiles side by side close the pattern.
    return [0, WIDE].map((dx) => `<g transform="translate(${dx})">${ribbons}</g>`).join('');
  },
  // Dots that swell and shrink.
  ({ inks }, seed) => {
    let dots = '';
    for (let y = 10; y < HIGH; y += 20) {
      for (let x = 10; x < WIDE; x += 20) {
        // Runs from 0 to 1, so the radius goes from 1 to 8.5. It stays below 10, half the spacing,
        // and dots do not touch.
        const swell =
          0.5 +
          0.5 * Math.sin(((y + wave(seed, 2, x)) / HIGH) * 2 * Math.PI) * Math.cos((x / WIDE) * 2 * Math.PI);
        dots += `<circle cx="${x}" cy="${y}" r="${(1 + swell * 7.5).toFixed(1)}" fill="${inks[swell > 0.62 ? 0 : 1]}"/>`;
      }
    }
    return dots;
  },
  // Charts: curves with marked values over a grid.
  ({ inks }, seed) => {
    let chart = `<path stroke="${inks[2]}" stroke-width="1.5" d="`;
    for (let x = 0; x < WIDE; x += 80) chart += `M${x} 0v${HIGH}`;
    for (let y = 0; y < HIGH; y += 80) chart += `M0 ${y}h${WIDE}`;
    chart += '"/>';
    for (const [index, ink] of inks.entries()) {
      // Meant for multiples of 80 only, one value for each grid line. The remainder by 12 gives x
      // = 960 the same value as x = 0, so the curve joins its next tile.
      const height = (x: number) =>
        200 + index * 120 + wave(seed, index, x) * 1.3 + (at(seed, (x / 80) % 12, index + 5) - 0.5) * 70;
      chart += `<path fill="none" stroke="${ink}" stroke-width="4" stroke-linejoin="round" d="M${curve(height, 80)}"/>`;
      // Includes both edges, where each tile shows half of the circle.
      for (let x = 0; x <= WIDE; x += 80)
        chart += `<circle cx="${x}" cy="${height(x)}" r="7" fill="${ink}"/>`;
    }
    return chart;
  },
  // Tiles like windows of an office at night.
  ({ inks }, seed) => {
    let windows = '';
    for (let row = 0; row < 16; row++) {
      for (let column = 0; column < 24; column++) {
        const light = at(seed, row * 24 + column, 1);
        // The same number picks ink and opacity, so windows in the first ink are also the most
        // solid.
        windows += `<rect x="${column * 40 + 4}" y="${row * 40 + 4}" width="32" height="32" rx="5" fill="${inks[light > 0.88 ? 0 : light > 0.6 ? 1 : 2]}" fill-opacity="${(0.25 + light * 0.6).toFixed(2)}"/>`;
      }
    }
    return windows;
  },
];

/** The background "business(1)" and so on. */
export function businessPattern(number: number): string {
  // Numbers start at 1, and ten in a row share a scheme: 28 takes the third scheme and, with 27 %
  // 10 = 7, the swelling dots. Numbers above 30 fall back to the first scheme.
  const scheme = SCHEMES[Math.floor((number - 1) / BUSINESS.length)] ?? (SCHEMES[0] as Scheme);
  const draw = BUSINESS[(number - 1) % BUSINESS.length] as Business;
  // The seed differs for each number, so the same drawing has other shapes in each scheme.
  return svg(WIDE, HIGH, scheme.ground, draw(scheme, 300 + number));
}
