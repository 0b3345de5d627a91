import type { Importer, TextExporter } from '../foreignFormats.ts';
import { fillMap } from '../foreignMap.ts';
import { readOpml } from './readOpml.ts';
import { writeOpml } from './writeOpml.ts';

export const opml: Importer & TextExporter = {
  read(text) {
    const foreign = readOpml(text);
    return (map) => fillMap(map, foreign);
  },
  ending: '.opml',
  mediaType: 'text/xml',
  write: writeOpml,
};
