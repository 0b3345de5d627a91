/** Applies changed properties of the map itself. Each shows in an animation of its own. */

import { replaceBgImage, replaceFgImage } from '../model/live/commands/mapPictures.ts';
import { setMapStyle } from '../model/live/commands/mapStyle.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { PImage } from '../model/live/pictures/resources.ts';
import { TRPropertyNameEnum } from '../model/properties/edits.ts';
import { imageSchema } from '../model/records/pictureRecords.ts';
import { mapStyleSchema } from '../model/records/styleRecords.ts';
import { animateColor } from '../presentation/liveliness/colorTween.ts';
import { animateFadeOutFadeIn, animateLayerOutIn, MAP_LAYER } from '../presentation/liveliness/fades.ts';
import { animateDouble } from '../presentation/liveliness/tweens.ts';
import { changeCell } from './cellChanges.ts';
import type { TRPropertyValue } from './changeRecords.ts';
import { readStored } from './readStored.ts';
import type { Replay } from './replay.ts';

/** Shows a change on its way, and calls `write` in its middle or at its end. */
type Glide = (map: PMapDocument, change: TRPropertyValue, write: () => void) => void;

const fadeBackground: Glide = (map, _change, write) =>
  animateLayerOutIn(map.ports.frames, map, MAP_LAYER.background, write);
const fadeForeground: Glide = (map, _change, write) =>
  animateLayerOutIn(map.ports.frames, map, MAP_LAYER.foreground, write);

const glideTransparency =
  (name: 'bgimageTransparency' | 'fgimageTransparency'): Glide =>
  (map, { oldValue, value, oldIsAuto }, write) => {
    const { frames } = map.ports;
    const update = (percent: number) => {
      map[name].setValue(Math.trunc(percent), oldIsAuto === true);
      frames.skipCalc = true;
    };
    animateDouble(frames, Number(oldValue), Number(value), update, write);
  };

const glideBgColor: Glide = (map, { oldValue = '', value = '', oldIsAuto }, write) =>
  animateColor(
    map.ports.frames,
    oldValue,
    value,
    (color) => map.bgColor.setValue(color, oldIsAuto === true),
    write,
  );

const GLIDES: Readonly<Record<number, Glide>> = {
  [TRPropertyNameEnum.property_Change_Map_bgColor]: glideBgColor,
  [TRPropertyNameEnum.property_Change_Map_fgImageTransparency]: glideTransparency('fgimageTransparency'),
  [TRPropertyNameEnum.property_Change_Map_bgImageTransparency]: glideTransparency('bgimageTransparency'),
  [TRPropertyNameEnum.property_Change_Map_bgImagePlacement]: fadeBackground,
  [TRPropertyNameEnum.property_Change_Map_bgIsTransformable]: fadeBackground,
  [TRPropertyNameEnum.property_Change_Map_fgImageTransform]: fadeForeground,
  [TRPropertyNameEnum.property_Change_Map_fgIsTransformable]: fadeForeground,
};

/** Replaces a whole part of the map; the value is the part's stored record. */
type Replacement = (map: PMapDocument, value: string | undefined, animate: boolean) => void;

const replaceStyle: Replacement = (map, value, animate) => {
  const style = readStored(mapStyleSchema, value);
  if (!style) return;
  const write = () => setMapStyle(map, style);
  if (animate) animateFadeOutFadeIn(map.ports.frames, map.allMapItems, write);
  else write();
};

const replacePicture =
  (replace: typeof replaceBgImage): Replacement =>
  (map, value, animate) => {
    const record = readStored(imageSchema, value);
    if (record) replace(map, new PImage(map, record), { animate });
  };

const REPLACEMENTS: Readonly<Record<number, Replacement>> = {
  [TRPropertyNameEnum.property_Change_Map_mapStyles]: replaceStyle,
  [TRPropertyNameEnum.property_Change_Map_backgroundImage]: replacePicture(replaceBgImage),
  // It fades also when the edit is somebody else's.
  [TRPropertyNameEnum.property_Change_Map_foregroundImage]: (map, value) =>
    replacePicture(replaceFgImage)(map, value, true),
};

export function changeMap(map: PMapDocument, change: TRPropertyValue, replay: Replay): void {
  const id = change.propertyName ?? 0;
  const write = () => changeCell(map, change, replay);
  const [replace, glide] = [REPLACEMENTS[id], GLIDES[id]];
  if (replace) replace(map, change.value, !replay.isImmediate);
  else if (glide && !replay.isImmediate) glide(map, change, write);
  else write();
}
