/**
 * Pictures in notes. A stored note names a picture of the map by its identifier; in the open map it has an address that
 * the page can show. Only the sources of images are touched, each once, and nothing else in the text.
 */
import { Guid } from '../../../foundation/guid.ts';
import type { MindMap } from '../map.ts';
import { addressOfUpload } from './addresses.ts';

const IMAGE = /<img(?=[\s/])/gi;
/** The next attribute of a tag; its value is in the second group between double quotes, in the third between single ones. */
const ATTRIBUTE = /[\s/]*([^\s"'>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|[^\s"'>]+))?/y;

interface Source {
  readonly value: string;
  /** Of the quoted value, quotes included. */
  readonly start: number;
  readonly end: number;
}

function sourcesIn(html: string): Source[] {
  const sources: Source[] = [];
  for (const image of html.matchAll(IMAGE)) {
    ATTRIBUTE.lastIndex = image.index + image[0].length;
    for (let found = ATTRIBUTE.exec(html); found; found = ATTRIBUTE.exec(html)) {
      if (found[1]?.toLowerCase() !== 'src') continue;
      const text = found[2] ?? found[3];
      const end = ATTRIBUTE.lastIndex;
      if (text) sources.push({ value: decode(text), start: end - text.length - 2, end });
      break;
    }
  }
  return sources;
}

/** Editors write the "&" of an address as a character reference. */
const decode = (text: string) => text.replace(/&(?:amp|#38|#x26);/gi, '&');

/** `rule` returns the new source, or undefined to keep the old one. */
export function rewriteSources(html: string, rule: (source: string) => string | undefined): string {
  let result = '';
  let done = 0;
  for (const { value, start, end } of sourcesIn(html)) {
    const source = rule(value);
    if (source === undefined) continue;
    result += `${html.slice(done, start)}"${source.replaceAll('"', '&quot;')}"`;
    done = end;
  }
  return result + html.slice(done);
}

const IDENTIFIER = /^\{?[\da-f]{8}-?(?:[\da-f]{4}-?){3}[\da-f]{12}\}?$/i;
const PICTURE_DATA = /^data:image\//i;

/** Converts a stored note for the open map. */
export function noteOnLoad(map: MindMap, html: string): string {
  const { ports, mapImages } = map;
  if (ports.surroundings.iOS) return html;
  return rewriteSources(html, (source) => {
    if (!IDENTIFIER.test(source)) return undefined;
    const id = Guid.from(source);
    // A map that was saved as a page carries its pictures itself, also after it was uploaded to a service.
    const data = mapImages.imagesById.get(id)?.base64.getValue() ?? '';
    if (PICTURE_DATA.test(data)) return data;
    return ports.settings.imagesOffline64 ? undefined : addressOfUpload(ports, 'images', id, id);
  });
}

/** A picture that the map's library carries itself is not stored again in every note. */
const idOfData = ({ mapImages }: MindMap, data: string): Guid | undefined =>
  mapImages.images.find(({ base64 }) => base64.getValue() === data)?.id;

/** Converts a note of the open map for storing. */
export function noteOnSave(map: MindMap, html: string): string {
  if (map.ports.surroundings.iOS) return html;
  return rewriteSources(html, (source) => {
    const id = PICTURE_DATA.test(source) ? idOfData(map, source) : idOfAddress(map, source);
    return id === source ? undefined : id;
  });
}

/** The map's own pictures in a stored note. */
export const pictureIdsIn = (html: string): Guid[] =>
  sourcesIn(html).flatMap(({ value }) => (IDENTIFIER.test(value) ? Guid.from(value) : []));

/** The sources of all pictures in a note. */
export function getImageUrls(map: MindMap, html: string): string[] {
  return map.ports.surroundings.iOS ? [] : sourcesIn(html).map(({ value }) => value);
}

const DOWNLOAD = '/editor/downloadimage';

/** The identifier in the address of one of the map's own pictures; any other source as it is. */
export function idOfAddress(map: MindMap, source: string): string {
  if (!source.toLowerCase().startsWith(DOWNLOAD)) return source;
  if (map.ports.surroundings.iOS) return source.slice(DOWNLOAD.length + 1);
  return /&imageid=(.+?)&path=/.exec(source)?.[1] ?? source;
}
