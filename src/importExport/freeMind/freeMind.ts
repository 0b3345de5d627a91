import type { Importer, TextExporter } from '../foreignFormats.ts';
import { fillMap } from '../foreignMap.ts';
import { readFreeMind } from './readFreeMind.ts';
import { writeFreeMind } from './writeFreeMind.ts';

export const freeMind: Importer & TextExporter = {
  read(text) {
    const foreign = readFreeMind(text);
    // The file contains its own colours.
    return (map) => fillMap(map, foreign, (context) => context.rainbow(false));
  },
  ending: '.mm',
  mediaType: 'text/xml',
  write: writeFreeMind,
};
