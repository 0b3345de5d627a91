/** Applies changes of the map itself. */
import { replaceBgImage, replaceFgImage } from '../model/live/commands/mapPictures.ts';
import { setMapStyle } from '../model/live/formats/mapStyle.ts';
import { addSlides, removeSlides, restoreSlides } from '../model/live/items/presentations.ts';
import type { MindMap } from '../model/live/map.ts';
import {
  type BackgroundImage,
  type ForegroundImage,
  ImageResource,
} from '../model/live/pictures/resources.ts';
import { MethodId, PropertyId } from '../model/properties/edits.ts';
import { backgroundImageSchema, imageSchema } from '../model/records/pictureRecords.ts';
import { viewPresentationSchema } from '../model/records/presentationRecords.ts';
import { readStored, toJsonText } from '../model/records/schema.ts';
import { mapStyleSchema } from '../model/records/styleRecords.ts';
import type { ApplyContext } from './applyContext.ts';
import { changeCell } from './cellChanges.ts';
import type { ValueChange } from './changeRecords.ts';

/** A part of the map that is replaced whole; the text is its stored record. */
interface WholePart {
  read(map: MindMap): string;
  replace(map: MindMap, text: string | undefined): void;
}

const pictureBehind = (
  current: (map: MindMap) => BackgroundImage | ForegroundImage,
  replace: typeof replaceBgImage,
): WholePart => ({
  read: (map) => toJsonText(backgroundImageSchema, current(map).toRecord()),
  replace(map, text) {
    const record = readStored(imageSchema, text);
    if (record) replace(map, new ImageResource(map, record));
  },
});

/** By the number of the property under which their changes are recorded. */
export const WHOLE_PARTS: Readonly<Record<number, WholePart>> = {
  [PropertyId.property_Change_Map_mapStyles]: {
    read: (map) => toJsonText(mapStyleSchema, map.mapStyles.toRecord()),
    replace(map, text) {
      const style = readStored(mapStyleSchema, text);
      if (style) setMapStyle(map, style);
    },
  },
  [PropertyId.property_Change_Map_backgroundImage]: pictureBehind(
    (map) => map.backgroundImage,
    replaceBgImage,
  ),
  [PropertyId.property_Change_Map_foregroundImage]: pictureBehind(
    (map) => map.foregroundImage,
    replaceFgImage,
  ),
};

export function changeMap(map: MindMap, change: ValueChange, context: ApplyContext): void {
  const part = WHOLE_PARTS[change.kind ?? 0];
  if (part) part.replace(map, change.value);
  else changeCell(map, change, context);
}

const SLIDE_METHODS: Readonly<Record<number, typeof addSlides>> = {
  [MethodId.method_Create_View]: addSlides,
  [MethodId.method_DeleteCreated_View]: removeSlides,
  [MethodId.method_Delete_Views]: removeSlides,
  [MethodId.method_RestoreDeleted_Views]: restoreSlides,
};

/** The value is a stored presentation with the views to add or remove. */
export function applyMapMethod(map: MindMap, kind: number, [value]: readonly string[]): void {
  const views = readStored(viewPresentationSchema, value);
  if (views) SLIDE_METHODS[kind]?.(map, views);
}
