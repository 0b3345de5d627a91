import { LinkTarget } from '../../model/records/links.ts';
import { fillMap } from '../foreignMap.ts';
import type { Importer, TextExporter } from '../formatTable.ts';
import { leftOut, linksBesides, NOT_IN_OUTLINES } from '../leftOut.ts';
import { readOpml } from './readOpml.ts';
import { writeOpml } from './writeOpml.ts';

export const opml: Importer & TextExporter = {
  read(text) {
    const foreign = readOpml(text);
    return (map) => fillMap(map, foreign);
  },
  mediaType: 'text/xml',
  write: writeOpml,
  leftOut: leftOut({ ...NOT_IN_OUTLINES, 'some links': linksBesides(LinkTarget.oneWithoutDescription) }),
};
