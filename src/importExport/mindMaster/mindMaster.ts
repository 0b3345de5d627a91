/*
 * Imports MindMaster documents, given as JSON text or already parsed. Both ways lead to
 * `readDocument`, which converts the whole document first and returns a function that fills a map
 * later, so an unusable document throws while the map is still unchanged. The theme is applied in
 * the callback given to `fillMap`, and only if the document has one.
 */
import { BackgroundPlacement, ImageType } from '../../model/properties/enums.ts';
import { fillMap } from '../foreignMap.ts';
import type { FillMap, Importer } from '../formatTable.ts';
import type { ImportingContext } from '../importingContext.ts';
import { colorOf } from './mindMasterValues.ts';
import { type MMTheme, readMap } from './model.ts';
import { readMindMaster } from './readMindMaster.ts';
import { styleOf } from './theme.ts';

export const mindMaster: Importer = {
  // `trim` also removes a byte order mark.
  read: (text) => readDocument(JSON.parse(text.trim())),
  readReply: readDocument,
};

function readDocument(json: unknown): FillMap {
  const model = readMap(json);
  if (!model) throw new Error('The text is no MindMaster document');
  const foreign = readMindMaster(model);
  const { theme } = model;
  return (map) => fillMap(map, foreign, (context) => theme && useTheme(context, theme));
}

/**
 * A theme may lack any member: without a background colour, for example, `colorOf` passes on
 * undefined.
 */
function useTheme(context: ImportingContext, theme: MMTheme): void {
  context
    .format('map', { bgColor: colorOf(theme.background_color) })
    .style(styleOf(theme, context.map.ports.styles.startStyle()))
    .rainbow(false)
    .format('map', { bgImagePlacement: BackgroundPlacement.centerBackground })
    .background(theme.background_image?.filename, ImageType.pngImage);
}
