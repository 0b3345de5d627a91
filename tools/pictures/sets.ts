/** The open-licence drawings that come as packages. */
import { readFileSync } from 'node:fs';

interface IconSet {
  readonly width?: number;
  readonly height?: number;
  readonly icons: Record<string, { readonly body: string }>;
  readonly aliases?: Record<string, { readonly parent: string }>;
}

const loaded = new Map<string, IconSet>();

function setOf(name: string): IconSet {
  let set = loaded.get(name);
  if (!set) {
    set = JSON.parse(readFileSync(`node_modules/@iconify-json/${name}/icons.json`, 'utf8')) as IconSet;
    loaded.set(name, set);
  }
  return set;
}

let used = 0;

/** A drawing's markup; its inner references are renamed, since one picture may hold several drawings. */
function bodyOf(set: IconSet, name: string): string {
  const icon = set.icons[name] ?? set.icons[set.aliases?.[name]?.parent ?? ''];
  if (!icon) throw new Error(`No drawing is called ${name}`);
  if (!icon.body.includes('id="')) return icon.body;
  used += 1;
  return icon.body.replace(/(id="|url\(#|href="#)/g, `$1p${used}`);
}

function place(set: string, name: string, x: number, y: number, size: number, color = '#000'): string {
  const icons = setOf(set);
  const box = `0 0 ${icons.width ?? 16} ${icons.height ?? 16}`;
  return `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="${box}" color="${color}">${bodyOf(icons, name)}</svg>`;
}

/** A coloured picture, by default as large as the whole box of 100. */
export const emoji = (name: string, x = 3, y = 3, size = 94) => place('fluent-emoji-flat', name, x, y, size);

export const roundFlag = (country: string) => place('circle-flags', country, 6, 6, 88);

/** A line drawing in one colour, with a pen of `pen` (the set's own is 2 in a box of 24). */
export const glyph = (name: string, x: number, y: number, size: number, color: string, pen = 2) =>
  place('tabler', name, x, y, size, color).replaceAll('stroke-width="2"', `stroke-width="${pen}"`);
