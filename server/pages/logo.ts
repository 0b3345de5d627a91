import { look } from '../../src/foundation/colors/look.ts';

/** A small map: the product's sign, and the picture of a map that has none yet. */
const BRANCHES: readonly [string, number][] = [
  ['#e66665', 10],
  ['#f47e43', 24],
  ['#076bb6', 38],
];
const branches = BRANCHES.map(
  ([color, y]) =>
    `<path fill="none" stroke="${color}" stroke-width="3" d="M17 24C29 24 22 ${y} 34 ${y}"/><rect x="31" y="${y - 5}" width="15" height="10" rx="4" fill="${color}"/>`,
).join('');
export const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48" aria-hidden="true">${branches}<rect x="2" y="17" width="19" height="14" rx="5.5" fill="${look.ink}"/></svg>`;
export const LOGO_ADDRESS = `data:image/svg+xml,${encodeURIComponent(LOGO)}`;
