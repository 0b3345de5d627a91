/** The map's style: it decides the look of everything that the user has not formatted. */
import { EditKind } from '../../properties/edits.ts';
import { type MapStyleRecord, mapStyleSchema } from '../../records/styleRecords.ts';
import { edit } from '../edit.ts';
import { addReplacedPart } from '../items/replacedPart.ts';
import type { MindMap } from '../map.ts';
import { MapStyle } from '../styles/styles.ts';
import { allItems } from '../walks.ts';
import { applyRainbowColors } from './rainbow.ts';

const { property_Change_Map_mapStyles: kind } = EditKind;

/** Takes over a built-in style by its number; one that does not exist changes nothing. */
export function changeMapStyle(map: MindMap, index: number): void {
  const style = map.ports.styles.getStyle(index);
  if (!style) return;
  edit(map, kind, (step) => {
    const before = map.mapStyles.toRecord();
    setMapStyle(map, style);
    applyRainbowColors(map);
    addReplacedPart(step, map, { kind, schema: mapStyleSchema, before, after: style });
  });
}

/** Leaves no trace in the history. */
export function setMapStyle(map: MindMap, style: MapStyleRecord): void {
  map.noteFields();
  map.mapStyles = new MapStyle(map, style);
  updateLooks(map);
}

/** Computes anew whatever follows the map's style. */
export function updateLooks(map: MindMap): void {
  map.hasRainbowStyle.recompute();
  map.bgColor.recompute();
  map.nextRelationshipStyle.followStyle();
  // Subtopics and boundaries follow other topics, which have to come first.
  for (const item of allItems(map)) item.followStyle();
}
