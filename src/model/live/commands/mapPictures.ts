/** The two pictures behind the map, and their transparency. */

import { MAP_LAYER } from '../../../animation/fades.ts';
import type { Guid } from '../../../foundation/guid.ts';
import type { Cell } from '../../properties/cell.ts';
import { EditKind } from '../../properties/edits.ts';
import { type BackgroundImageRecord, backgroundImageSchema } from '../../records/pictureRecords.ts';
import { edit } from '../edit.ts';
import { addReplacedPart } from '../items/replacedPart.ts';
import type { MindMap } from '../map.ts';
import { loadPicture } from '../pictures/loadPicture.ts';
import { BackgroundImage, ForegroundImage, type ImageResource, noImage } from '../pictures/resources.ts';
import { type BuiltIn, chosenPicture } from './chosenPicture.ts';

type BehindMap = BackgroundImage | ForegroundImage;

interface PictureSlot {
  /** The kind of edit. */
  readonly kind: EditKind;
  readonly layer: number;
  readonly builtIn: BuiltIn<ImageResource>;
  current(map: MindMap): BehindMap;
  put(map: MindMap, record: BackgroundImageRecord): void;
}

const BACKGROUND: PictureSlot = {
  kind: EditKind.property_Change_Map_backgroundImage,
  layer: MAP_LAYER.background,
  builtIn: {
    none: noImage,
    any: (map) => map.ports.library.randomBackgroundImage(map),
    byId: (id, map) => map.ports.library.background(id, map),
  },
  current: (map) => map.backgroundImage,
  put(map, record) {
    map.backgroundImage = new BackgroundImage(map, record);
    map.bgImage.setValue(map.backgroundImage.id);
    map.bgImageId.setValue(map.backgroundImage.id);
  },
};

const FOREGROUND: PictureSlot = {
  kind: EditKind.property_Change_Map_foregroundImage,
  layer: MAP_LAYER.foreground,
  // The same pictures as for topics.
  builtIn: {
    none: noImage,
    any: (map) => map.ports.library.randomWebImage(map),
    byId: (id, map) => map.ports.library.image(id, map),
  },
  current: (map) => map.foregroundImage,
  put(map, record) {
    map.foregroundImage = new ForegroundImage(map, record);
  },
};

const change =
  (slot: PictureSlot) =>
  (map: MindMap, choice: Guid | ImageResource): void => {
    const image = chosenPicture(map, choice, slot.builtIn);
    if (!image) return;
    edit(map, slot.kind, (step) => {
      const before = slot.current(map).toRecord();
      putPicture(map, slot, image);
      const after = slot.current(map).toRecord();
      addReplacedPart(step, map, { kind: slot.kind, schema: backgroundImageSchema, before, after });
    });
  };

export const changeBgImage = change(BACKGROUND);
export const changeFgImage = change(FOREGROUND);

/** Changes the background picture without a trace in the history. */
export const replaceBgImage = (map: MindMap, image: ImageResource) => putPicture(map, BACKGROUND, image);
/** Changes the foreground picture without a trace in the history. */
export const replaceFgImage = (map: MindMap, image: ImageResource) => putPicture(map, FOREGROUND, image);

function putPicture(map: MindMap, slot: PictureSlot, image: ImageResource): void {
  map.noteFields();
  slot.put(map, map.mapImages.addImage(image).toRecord());
  const next = slot.current(map);
  void loadMapPicture(next).then(() => {
    if (next.picture && slot.current(map) === next) map.notifyPictureLoaded(map, slot.layer);
  });
}

/** Loads a picture of the map, which is shown without it until then. */
export async function loadMapPicture(picture: BehindMap): Promise<void> {
  await loadPicture(picture);
  picture.map.needsRender();
}

interface Transparency {
  value: number;
  isAutomatic: boolean;
}

/** What the cells held when the user took hold of their sliders. */
const beforeSliding = new WeakMap<Cell<number>, Transparency>();

function startSliding(cell: Cell<number>): void {
  beforeSliding.set(cell, { value: cell.getValue(), isAutomatic: cell.isAutomatic() });
}

/** Records a single step, from the value before the slider was moved. */
function endSliding(map: MindMap, cell: Cell<number>, percent: number): void {
  const before = beforeSliding.get(cell);
  beforeSliding.delete(cell);
  edit(map, cell.field.id, () => {
    if (before) cell.setValue(before.value, before.isAutomatic);
    cell.editValue(percent);
  });
}

type Start = (map: MindMap) => void;
/** In percent, from 0 to 100. */
type ChangeTransparency = (map: MindMap, percent: number) => void;

export const startBgImageTransparency: Start = (map) => startSliding(map.bgimageTransparency);
/** Leaves no trace in the history. */
export const previewBgImageTransparency: ChangeTransparency = (map, percent) =>
  map.bgimageTransparency.setValue(percent);
export const changeBgImageTransparency: ChangeTransparency = (map, percent) =>
  endSliding(map, map.bgimageTransparency, percent);

export const startFgImageTransparency: Start = (map) => startSliding(map.fgimageTransparency);
/** Leaves no trace in the history. */
export const previewFgImageTransparency: ChangeTransparency = (map, percent) =>
  map.fgimageTransparency.setValue(percent);
export const changeFgImageTransparency: ChangeTransparency = (map, percent) =>
  endSliding(map, map.fgimageTransparency, percent);
