/*
 * Joins reading and writing of FreeMind files into one format object, with checks for what a node
 * has no room for. Reading has two stages: parsing the text, then filling a map. The checks share
 * `linkOf` and the icon lookup with the writer, so both judge links and icons alike.
 */
import { isTopic } from '../../model/live/item.ts';
import { fillMap } from '../foreignMap.ts';
import type { Importer, TextExporter } from '../formatTable.ts';
import { leftOut, linksBesides, NOT_IN_OUTLINES } from '../leftOut.ts';
import { readFreeMind } from './readFreeMind.ts';
import { linkOf, writeFreeMind } from './writeFreeMind.ts';

export const freeMind: Importer & TextExporter = {
  read(text) {
    // Parsed outside the returned function, so that a malformed file throws before a map is
    // touched.
    const foreign = readFreeMind(text);
    // The file contains its own colours.
    return (map) => fillMap(map, foreign, (context) => context.rainbow(false));
  },
  mediaType: 'text/xml',
  write: writeFreeMind,
  leftOut: leftOut({
    callouts: NOT_IN_OUTLINES.callouts,
    // A node has room for only one.
    'some boundaries': ({ topics }) => topics.some((topic) => topic.boundaries.length > 1),
    'some relationships': ({ relationships }) =>
      relationships.some(({ ref1, ref2 }) => ![ref1, ref2].every((end) => isTopic(end) && !end.isCallout)),
    pictures: NOT_IN_OUTLINES.pictures,
    'some icons': ({ topics, ports }) =>
      topics.some((topic) => topic.icons.some(({ id }) => !ports.library.freeMindIconName(id))),
    'some links': linksBesides(linkOf),
  }),
};
