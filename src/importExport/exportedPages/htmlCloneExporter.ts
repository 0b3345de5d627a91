/** Lets an exported page that can be edited save a copy of itself, with the map as it is now. */
import { PageMode } from '../../foundation/pageMode.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import type { MindMap } from '../../model/live/map.ts';
import { type DrawThumbnail, writeXmlF64 } from './embeddedMap.ts';
import { fillTemplate } from './fillTemplate.ts';
import { metadataOf } from './metadata.ts';

/** The scripts and style sheets in a page's head, by the line that each begins with; they are numbered from 1. */
const HEAD_ITEMS = [
  '/Editor/css/normalize.css',
  '/Editor/css/free-styles.css',
  '/Editor/css/MindMap.css',
  '/Editor/scripts/other/zip.js',
  '/Editor/scripts/other/inflate.js',
  '/Editor/scripts/other/deflate.js',
  '/Editor/scripts/other/zipbe.js',
];

/** Global variables of the page, by the placeholders of the template that they fill. */
const GLOBALS = {
  tessalyglobalClone: 'tessaly_global_tessalyFreeBig_clone',
  tessalyglobalJS64: 'tessaly_global_JS64',
  tessalyglobalBODY: 'ov_global_tessalyFree_body_Clone',
  htmlUrl: 'tessaly_global_social_htmlUrl',
  pngUrl: 'tessaly_global_social_pngUrl',
  htmlProxyUrl: 'tessaly_global_social_htmlProxyUrl',
  pngProxyUrl: 'tessaly_global_social_pngProxyUrl',
} as const;

function headItem(head: HTMLHeadElement, key: string): string {
  const marker = `//${key}`;
  const element = [...head.children].find(
    (child) => child.matches('style, script') && child.textContent?.startsWith(marker),
  );
  return element?.textContent?.replaceAll(`${marker}\n`, '') ?? '';
}

/** Returns the HTML of the running page with the open map, or undefined if this page cannot be copied. */
export function clonePage(map: MindMap, draw: DrawThumbnail, page: Window = window): string | undefined {
  if (map.ports.settings.pageMode < PageMode.free) return undefined;
  const known = page as unknown as Readonly<Record<string, string | undefined>>;
  const template = base64.decode(known[GLOBALS.tessalyglobalClone] ?? '');
  if (!template) return undefined;
  const { head } = page.document;
  return fillTemplate(template, {
    ...metadataOf(map),
    ...Object.fromEntries(HEAD_ITEMS.map((key, at) => [`tessalyglobalHEAD_${at + 1}_`, headItem(head, key)])),
    ...Object.fromEntries(Object.entries(GLOBALS).map(([place, name]) => [place, known[name] ?? ''])),
    tessalyglobalXml64: writeXmlF64(map, draw).payload,
  });
}
