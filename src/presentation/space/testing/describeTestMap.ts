/*
 * Describes a map as the 3D scene does, but reads font files from the installed packages. Calls
 * share one typesetter, which must prepare the map's texts before their lines are set.
 */
import { readFile } from 'node:fs/promises';
import type { MindMap } from '../../../model/live/map.ts';
import { topicsFromBottom } from '../../../model/live/walks.ts';
import { Typesetter } from '../letters/typesetter.ts';
import { textsOf } from '../scene/addText.ts';
import { describeMap } from '../scene/describe.ts';

const typesetter = new Typesetter(async (file) => {
  const family = /^noto-(sans-mono|sans|serif)/.exec(file)?.[0];
  const { buffer, byteOffset, byteLength } = await readFile(
    `node_modules/@fontsource/${family}/files/${file}`,
  );
  // A small file may lie in a larger buffer that Node shares, so only its own bytes are copied
  // out.
  return buffer.slice(byteOffset, byteOffset + byteLength) as ArrayBuffer;
});

/** Describes a map with the real fonts. The baseline is 10 units below the top of each row. */
export async function describeTestMap(map: MindMap) {
  await typesetter.prepare(textsOf(topicsFromBottom(map)));
  return describeMap(map, { set: (...line) => typesetter.set(...line), baselineOf: () => 10 });
}
