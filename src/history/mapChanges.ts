/** Applies changes of the map itself. */
import { replaceBgImage, replaceFgImage } from '../model/live/commands/mapPictures.ts';
import { setMapStyle } from '../model/live/formats/mapStyle.ts';
import { addViews, removeViews, restoreViews } from '../model/live/items/presentations.ts';
import type { MindMap } from '../model/live/map.ts';
import { ImageResource } from '../model/live/pictures/resources.ts';
import { MethodId, PropertyId } from '../model/properties/edits.ts';
import { imageSchema } from '../model/records/pictureRecords.ts';
import { viewPresentationSchema } from '../model/records/presentationRecords.ts';
import { mapStyleSchema } from '../model/records/styleRecords.ts';
import { changeCell } from './cellChanges.ts';
import type { ValueChange } from './changeRecords.ts';
import { readStored } from './readStored.ts';
import type { Replay } from './replay.ts';

/** Replaces a whole part of the map; the value is the part's stored record. */
type Replacement = (map: MindMap, value: string | undefined) => void;

const replaceStyle: Replacement = (map, value) => {
  const style = readStored(mapStyleSchema, value);
  if (style) setMapStyle(map, style);
};

const replacePicture =
  (replace: typeof replaceBgImage): Replacement =>
  (map, value) => {
    const record = readStored(imageSchema, value);
    if (record) replace(map, new ImageResource(map, record));
  };

const REPLACEMENTS: Readonly<Record<number, Replacement>> = {
  [PropertyId.property_Change_Map_mapStyles]: replaceStyle,
  [PropertyId.property_Change_Map_backgroundImage]: replacePicture(replaceBgImage),
  [PropertyId.property_Change_Map_foregroundImage]: replacePicture(replaceFgImage),
};

export function changeMap(map: MindMap, change: ValueChange, replay: Replay): void {
  const replace = REPLACEMENTS[change.kind ?? 0];
  if (replace) replace(map, change.value);
  else changeCell(map, change, replay);
}

const VIEW_METHODS: Readonly<Record<number, typeof addViews>> = {
  [MethodId.method_Create_View]: addViews,
  [MethodId.method_DeleteCreated_View]: removeViews,
  [MethodId.method_Delete_Views]: removeViews,
  [MethodId.method_RestoreDeleted_Views]: restoreViews,
};

/** The value is a stored presentation with the views to add or remove. */
export function applyMapMethod(map: MindMap, kind: number, [value]: readonly string[]): void {
  const views = readStored(viewPresentationSchema, value);
  if (views) VIEW_METHODS[kind]?.(map, views);
}
