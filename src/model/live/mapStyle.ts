/** The map's style: it decides the look of everything that the user has not formatted. */
import type { DMapStyle } from '../records/styleRecords.ts';
import type { PMapDocument } from './map.ts';
import { PMapStyle } from './styles.ts';
import { allItems } from './walks.ts';

/** Takes over another style without a trace in the history. */
export function setMapStyle(map: PMapDocument, style: DMapStyle): void {
  map.mapStyles = new PMapStyle(map, style);
  polish(map);
}

/** Computes anew whatever follows the map's style. */
export function polish(map: PMapDocument): void {
  map.hasRainbowStyle.polish();
  map.bgColor.polish();
  map.mementoRelationshipStyle.polish();
  // Subtopics and boundaries follow other topics, which have to come first.
  for (const item of allItems(map)) item.polish();
  map.needsRender();
}
