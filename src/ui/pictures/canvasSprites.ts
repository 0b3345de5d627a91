/** The pictures that the map itself draws: sheets of the menus on the canvas, and the marks beside a topic's text. */
import { look } from '../../foundation/colors/look.ts';
import { TOOL_OUTLINES } from './toolOutlines.ts';

/** Width and height of a menu button's cell; the canvas shows it half as large. */
const CELL = 88;
const CENTER = CELL / 2;
const RADIUS = 42;

const RIM = '#b4becb';
const WHITE = '#ffffff';

function svg(width: number, height: number, content: string, box = `0 0 ${width} ${height}`): string {
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${box}" fill="none" ` +
    `stroke-linecap="round" stroke-linejoin="round">${content}</svg>`
  );
}

const moved = (x: number, y: number, content: string) => `<g transform="translate(${x} ${y})">${content}</g>`;

/** One of the page's line drawings, centred on (x, y). */
function sign(outline: string, x: number, y: number, size: number, color: string, pen: number): string {
  const scale = size / 24;
  return `<path transform="translate(${x - size / 2} ${y - size / 2}) scale(${scale})" stroke="${color}" stroke-width="${(pen / scale).toFixed(2)}" d="${outline}"/>`;
}

/** A slice of the disc between two angles in degrees, clockwise from the right. */
function slice(from: number, to: number): string {
  const point = (angle: number) => {
    const radians = (angle * Math.PI) / 180;
    return `${(CENTER + RADIUS * Math.cos(radians)).toFixed(2)} ${(CENTER + RADIUS * Math.sin(radians)).toFixed(2)}`;
  };
  return `M${CENTER} ${CENTER}L${point(from)}A${RADIUS} ${RADIUS} 0 0 1 ${point(to)}z`;
}

/** The quick menu's buttons, in the order of the sheet's columns. The first column comes before these, with no button lit. */
const QUICK_BUTTONS = [
  { area: slice(90, 180), sign: 'M5 12h.01M12 12h.01M19 12h.01', x: 27, y: 61, size: 25, pen: 5.5 },
  { area: slice(180, 315), sign: 'M4 18C5 9 10 6 19 7M14 2l6 5l-5 6', x: 35, y: 22, size: 26, pen: 4 },
  { area: slice(315, 450), sign: 'M12 4v16M4 12h16', x: 65, y: 52, size: 26, pen: 4 },
] as const;

function quickMenuCell(lit: number, pressed: boolean): string {
  const disc = `<circle cx="${CENTER}" cy="${CENTER}" r="${RADIUS}" fill="${WHITE}"`;
  const light = pressed ? look.accent : look.active;
  const areas = QUICK_BUTTONS.map(({ area }, index) =>
    index === lit ? `<path fill="${light}" d="${area}"/>` : '',
  );
  const signs = QUICK_BUTTONS.map((button, index) =>
    sign(button.sign, button.x, button.y, button.size, index === lit ? WHITE : look.icon, button.pen),
  );
  const gaps = `<path stroke="${look.line}" stroke-width="2.5" d="M${CENTER} ${CENTER}H${CENTER - RADIUS}M${CENTER} ${CENTER}V${CENTER + RADIUS}M${CENTER} ${CENTER}l29.7-29.7"/>`;
  return `${disc}/>${gaps}${areas.join('')}${disc.replace(WHITE, 'none')} stroke="${RIM}" stroke-width="2.5"/>${signs.join('')}`;
}

/** Four columns (none, options, relationship, topic lit) and two rows (released, pressed); mirrored for a left corner. */
function quickMenu(mirrored: boolean, scale: number): string {
  let cells = '';
  for (let row = 0; row < 2; row++) {
    for (let column = 0; column < 4; column++) {
      const cell = quickMenuCell(column - 1, row === 1);
      const turned = mirrored ? `<g transform="matrix(-1 0 0 1 ${CELL} 0)">${cell}</g>` : cell;
      cells += moved(column * CELL, row * CELL, turned);
    }
  }
  return svg(4 * CELL * scale, 2 * CELL * scale, cells, `0 0 ${4 * CELL} ${2 * CELL}`);
}

/** Two columns (look up, explore) and two rows (plain, lit). */
function lookupMenu(): string {
  const signs = [TOOL_OUTLINES.search, 'M12 3a9 9 0 1 0 0 18a9 9 0 1 0 0-18M15.5 8.5l-2 5l-5 2l2-5z'];
  const cells = signs.flatMap((outline, column) =>
    [false, true].map((lit, row) => {
      const [ground, color, rim] = lit ? [look.active, WHITE, look.accent] : [WHITE, look.icon, RIM];
      const disc = `<circle cx="${CENTER}" cy="${CENTER}" r="${RADIUS - 2}" fill="${ground}" stroke="${rim}" stroke-width="3"/>`;
      return moved(column * CELL, row * CELL, disc + sign(outline, CENTER, CENTER, 46, color, 4));
    }),
  );
  return svg(2 * CELL, 2 * CELL, cells.join(''));
}

/** The toolbar of the viewer: six buttons, each plain at the left and lit at the right. */
function readerMenu(): string {
  const signs = [
    TOOL_OUTLINES.external,
    TOOL_OUTLINES.zoom_plus,
    TOOL_OUTLINES.zoom_minus,
    'M12 8a4 4 0 1 0 0 8a4 4 0 1 0 0-8M12 2v4M12 18v4M2 12h4M18 12h4',
    TOOL_OUTLINES.fit_center,
    TOOL_OUTLINES.icon_play_presentation,
  ];
  const cells = signs.map((outline, index) => {
    const plain = sign(outline, 16, 16, 20, WHITE, 1.8);
    const lit = `<rect x="35" y="3" width="26" height="26" rx="7" fill="${look.accent}"/>${sign(outline, 48, 16, 20, WHITE, 2.1)}`;
    return moved(0, index * 32, plain + lit);
  });
  return svg(64, 192, cells.join(''));
}

/** A mark beside a topic's text: a white sign on its own colour, so that it shows on any fill. */
const mark = (color: string, outline: string) =>
  svg(
    16,
    16,
    `<rect x=".75" y=".75" width="14.5" height="14.5" rx="4.2" fill="${color}" stroke="${WHITE}" stroke-width=".9"/>` +
      `<path stroke="${WHITE}" stroke-width="1.45" d="${outline}"/>`,
  );

/** The pictures by the element that the canvas looks for; the sheet named "left" belongs to a topic's right corner. */
export const CANVAS_SPRITES = {
  mySprite_qmenuleft: quickMenu(false, 0.5),
  mySprite_qmenuleft2x: quickMenu(false, 1),
  mySprite_qmenuright: quickMenu(true, 0.5),
  mySprite_qmenuright2x: quickMenu(true, 1),
  mySprite_altmenu: lookupMenu(),
  mySprite_readermenu: readerMenu(),
  myInd_link: mark(
    '#2f7de1',
    'M6.7 9.3l2.6-2.600M7.6 5.200l.8-.8a2.26 2.26 0 0 1 3.2 3.200l-.8.8M8.4 10.800l-.8.8a2.26 2.26 0 0 1-3.2-3.200l.8-.8',
  ),
  myInd_note: mark('#d9860b', 'M4.7 5.200h6.600M4.7 8h6.600M4.7 10.800h3.6'),
  myInd_cp: mark('#7d59b8', 'M4.3 4.300h3.500l4 4l-3.5 3.500l-4-4zM6.2 6.200h.01'),
} as const;

/** An address for `<img>`: it needs no request, and the browser draws it sharp at any density. */
export const spriteAddress = (name: keyof typeof CANVAS_SPRITES) =>
  `data:image/svg+xml,${encodeURIComponent(CANVAS_SPRITES[name])}`;
