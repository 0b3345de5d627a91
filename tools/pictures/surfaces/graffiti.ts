/** Sprayed words and signs on rough walls. */
import { Resvg } from '@resvg/resvg-js';
import { lettering, widthOf } from '../drawings/lettering.ts';
import { bumps, grain, hash, type Tile } from './noise.ts';
import { lit, mix, rgb, type Texture } from './surface.ts';

const TILE: Tile = { width: 768, height: 512 };

interface Piece {
  readonly word: string;
  readonly wall: string;
  readonly colors: readonly [fill: string, shine: string, edge: string, cloud: string];
}

const PIECES: readonly Piece[] = [
  { word: 'IDEA', wall: '#b9b4aa', colors: ['#ffd23f', '#fff3b0', '#22223b', '#ee6c4d'] },
  { word: 'MAP', wall: '#9aa5ab', colors: ['#3ddc97', '#c9ffe5', '#14213d', '#5a4fcf'] },
  { word: 'GO!', wall: '#5b6068', colors: ['#ff5d8f', '#ffd1e0', '#f8f9fa', '#2ec4b6'] },
  { word: 'WOW', wall: '#c8b59a', colors: ['#3a86ff', '#cfe2ff', '#1b1b2f', '#ffbe0b'] },
  { word: 'ART', wall: '#8c5a4a', colors: ['#f8f9fa', '#ffffff', '#1d1d26', '#ff9f1c'] },
  { word: 'FUN', wall: '#a7b5a0', colors: ['#ff9f1c', '#ffe8b8', '#3c1642', '#2ec4b6'] },
  { word: 'YES', wall: '#44484f', colors: ['#a6e22e', '#eaffc2', '#101418', '#7b2cbf'] },
  { word: 'MIND', wall: '#b7bcc2', colors: ['#b388ff', '#ede1ff', '#2d1e4f', '#00bbf9'] },
  { word: 'TEAM', wall: '#ab9f93', colors: ['#ef476f', '#ffd0db', '#14213d', '#06d6a0'] },
  { word: 'PLAN', wall: '#7f8b93', colors: ['#ffe066', '#fffbe0', '#0b3954', '#ff6663'] },
  { word: 'WIN', wall: '#d1c7b7', colors: ['#06d6a0', '#d2fff2', '#3d0c45', '#ffd166'] },
  { word: 'NEW', wall: '#6b5f73', colors: ['#00f5d4', '#dffffa', '#240046', '#f15bb5'] },
  { word: 'UP!', wall: '#a5a29c', colors: ['#fb5607', '#ffd9c2', '#1b1b1e', '#8338ec'] },
  { word: 'ZAP!', wall: '#525a63', colors: ['#fee440', '#fffce0', '#14121f', '#00bbf9'] },
];

/** The painted layer: a cloud of colour, spatters, and a word in fat outlined letters. */
function sprayed({ word, colors: [fill, shine, edge, cloud] }: Piece, seed: number): string {
  const random = (index: number) => hash(index, 3, seed);
  const { width, height } = TILE;
  let spots = '';
  for (let index = 0; index < 70; index++) {
    const [x, y] = [random(index) * width, random(index + 100) * height];
    const radius = 1.5 + random(index + 200) ** 4 * 15;
    const color = [cloud, fill, edge][index % 3] ?? fill;
    // A spot near an edge goes on at the other side, since the wall repeats.
    for (const dx of [-width, 0, width])
      spots += `<circle cx="${x + dx}" cy="${y}" r="${radius}" fill="${color}"/>`;
  }
  let blobs = '';
  for (let index = 0; index < 7; index++) {
    const x = 150 + index * 78;
    blobs += `<ellipse cx="${x}" cy="${250 + (random(index + 300) - 0.5) * 120}" rx="92" ry="78" fill="${cloud}"/>`;
  }
  let drips = '';
  for (let index = 0; index < 9; index++) {
    const [x, long] = [130 + random(index + 400) * 510, 40 + random(index + 500) * 110];
    drips += `<path stroke="${index % 2 ? cloud : edge}" stroke-width="${4 + random(index + 600) * 5}" d="M${x} 330v${long}"/>`;
  }
  const size = Math.min(200, (200 * 520) / widthOf(word, 200));
  const letters = lettering(word, 0, 0, size, 'currentColor').replaceAll(' fill="currentColor"', '');
  const scale = size / 70.5;
  const layer = (color: string, pen: number, dx = 0, dy = 0) =>
    `<g transform="translate(${dx} ${dy})" fill="${color}" stroke="${color}" stroke-width="${pen / scale}">${letters}</g>`;
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" stroke-linejoin="round" stroke-linecap="round">` +
    `<defs><filter id="s" filterUnits="userSpaceOnUse" x="0" y="0" width="${width}" height="${height}"><feGaussianBlur stdDeviation="16"/></filter>` +
    `<linearGradient id="g" x1="0" y1="0" x2="0" y2="1"><stop offset=".15" stop-color="${shine}"/><stop offset=".6" stop-color="${fill}"/></linearGradient></defs>` +
    `<g filter="url(#s)">${blobs}</g>${spots}${drips}` +
    `<g transform="translate(${width / 2} ${height / 2 - 6}) rotate(-6) skewX(-8)">` +
    `${layer(edge, 44, 12, 14)}${layer(edge, 40)}${layer('#ffffff', 24)}${layer(edge, 14)}${layer(fill, 2)}` +
    `<g opacity=".75" transform="translate(-5 -7)" fill="none" stroke="${shine}" stroke-width="${5 / scale}" stroke-dasharray="${26 / scale} ${420 / scale}">${letters}</g></g></svg>`
  );
}

function graffiti(piece: Piece, seed: number): Texture {
  const { width, height } = TILE;
  const paint = new Resvg(sprayed(piece, seed), { font: { loadSystemFonts: false } }).render().pixels;
  const rough = bumps(TILE, seed, 12, 8, 5);
  const dust = grain(TILE, seed + 1);
  const wall = rgb(piece.wall);
  return {
    ...TILE,
    paint: (x, y) => {
      const at = (Math.min(height - 1, Math.floor(y)) * width + Math.min(width - 1, Math.floor(x))) * 4;
      const cover = (paint[at + 3] ?? 0) / 255;
      // The renderer returns colours premultiplied by their opacity.
      const whole = cover || 1;
      const color = [0, 1, 2].map((channel) => (paint[at + channel] ?? 0) / whole) as [
        number,
        number,
        number,
      ];
      return lit(mix(wall, color, cover * 0.96), rough(x, y) * 0.22 + dust(x, y) * 0.045);
    },
  };
}

export const GRAFFITI: Record<string, () => Texture> = Object.fromEntries(
  PIECES.map((piece, index) => [String(index + 1), () => graffiti(piece, 170 + index)]),
);
