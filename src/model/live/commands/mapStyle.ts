/** The map's style: it decides the look of everything that the user has not formatted. */
import { atOnce, eachPiecemeal, type Piecemeal } from '../../../foundation/piecemeal.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import { type DMapStyle, mapStyleSchema } from '../../records/styleRecords.ts';
import { editPiecemeal } from '../edit.ts';
import { addReplacedPart } from '../items/replacedPart.ts';
import type { PMapDocument } from '../map.ts';
import { PMapStyle } from '../styles/styles.ts';
import { allItems } from '../walks.ts';
import { changeLineColorsByRainbow } from './rainbow.ts';

const { property_Change_Map_mapStyles: id } = TRMainNameEnum;

/** Takes over a built-in style by its number; one that does not exist changes nothing. */
export const changeMapStyle = (map: PMapDocument, index: number): void =>
  atOnce(changeMapStylePiecemeal(map, index));

export function* changeMapStylePiecemeal(map: PMapDocument, index: number): Piecemeal {
  const style = map.ports.styles.getStyle(index);
  if (!style) return;
  yield* editPiecemeal(map, id, function* (step) {
    const before = map.mapStyles.getDB();
    yield* setMapStylePiecemeal(map, style);
    changeLineColorsByRainbow(map);
    addReplacedPart(step, map, { id, schema: mapStyleSchema, before, after: style });
    yield;
  });
}

/** Leaves no trace in the history. */
export const setMapStyle = (map: PMapDocument, style: DMapStyle): void =>
  atOnce(setMapStylePiecemeal(map, style));

/** Computes anew whatever follows the map's style. */
export function* setMapStylePiecemeal(map: PMapDocument, style: DMapStyle): Piecemeal {
  map.noteFields();
  map.mapStyles = new PMapStyle(map, style);
  map.hasRainbowStyle.polish();
  map.bgColor.polish();
  map.mementoRelationshipStyle.polish();
  // Subtopics and boundaries follow other topics, which have to come first.
  yield* eachPiecemeal(allItems(map), (item) => item.polish());
}
