/** What the panels of the page and of native hosts show for the selection; hosts get the members in this order. */

import { Guid } from '../../foundation/guid.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { MindMap } from '../../model/live/map.ts';
import { byFontFormat, FONT_FORMATS } from '../../model/properties/fontFormats.ts';
import type {
  BackgroundState,
  FontState,
  ImageState,
  LineState,
  ShapeState,
} from '../../ui/selectionRecords.ts';
import { colorOf, kindsOf, selectedIn, textOf } from './selected.ts';

/** Members that the page doesn't read. */
type ForHosts = Readonly<Record<string, unknown>>;

export function menuShapes_States(map: MindMap): ShapeState {
  const selected = selectedIn(map);
  const { topic, boundary, relationship } = selected;
  return {
    ...kindsOf(selected),
    ts: textOf(topic?.shape, '2'),
    rs: textOf(relationship?.relationshipShape, '0'),
    bs: textOf(boundary?.boundaryShape, '0'),
    ...(relationship && {
      ref1s: textOf(relationship.ref1PointShape, '0'),
      ref2s: textOf(relationship.ref2PointShape, '0'),
    }),
    fill: colorOf(topic?.fillColor ?? boundary?.fillColor),
  };
}

export function menuLine_States(map: MindMap): LineState {
  const selected = selectedIn(map);
  const { topic, boundary, relationship } = selected;
  const last = map.lastSelectedItem;
  return {
    ...kindsOf(selected),
    lineColor: colorOf(last?.lineColor),
    pattern: textOf((relationship ?? boundary)?.linePattern, '0'),
    lineWidth: textOf(last?.lineWidth, '0'),
    tieType: textOf(topic?.tieShape, '0'),
    tieWidth: textOf(topic?.tieWidth, '4'),
  };
}

export function menuFont_States(map: MindMap): FontState {
  const { topics, relationships, topic, relationship } = selectedIn(map);
  const font = (topic ?? relationship?.textNode)?.font;
  const { name, size, ...others } = byFontFormat((format) =>
    textOf(font?.[format], String(FONT_FORMATS[format].usual)),
  );
  return {
    ...others,
    name: font ? name : 'Arial',
    size,
    color: topic?.shownFontColor.slice(2) ?? colorOf(relationship?.textNode.fontColor),
    clearTextFormatingEnabled:
      topics.some((item) => !item.isTextFormatAutomatic()) ||
      relationships.some(({ textNode }) => !textNode.isFormatAutomatic()),
  };
}

const userOf = ({ isDemoUser, isAnonymousUser }: Settings) => ({ isDemoUser, isAnonymousUser });

export function menuImage_States(map: MindMap): ImageState & ForHosts {
  const { topics, topic } = selectedIn(map);
  const icons = topics.length === 1 && topic ? topic.icons : [];
  const withImage = topics.findLast(({ imageId }) => !Guid.isEmpty(imageId.getValue()));
  const image = withImage?.image;
  return {
    t: topics.length > 0,
    topicsCount: topics.length,
    ...(topic && {
      icopos: textOf(topic.iconPosition, '0'),
      imgpos: textOf(topic.imagePosition, '0'),
    }),
    icons: Math.max(0, ...topics.map((item) => item.icons.length)),
    icoGuids: icons.map(({ id }) => id),
    icoUrls: icons.map((icon) => icon.getUrl()),
    imurl: image?.getUrl() ?? null,
    imguid: image ? withImage.imageId.getValue() : null,
    hasimg: Boolean(image),
    ...userOf(map.ports.settings),
  };
}

const NO_PICTURES = { bguid: null, fguid: null, bgurl: null, fgurl: null, hasbg: false, hasfg: false };

/** The addresses are also filled in without a picture; `hasbg` and `hasfg` tell whether there is one. */
export function menuBG_States(map: MindMap | null, settings: Settings): BackgroundState & ForHosts {
  if (!map) return { m: false, ...NO_PICTURES, ...userOf(settings) };
  const { backgroundImage, foregroundImage } = map;
  return {
    m: true,
    bguid: backgroundImage.id,
    fguid: foregroundImage.id,
    bgurl: backgroundImage.getUrl(),
    fgurl: foregroundImage.getUrl(),
    hasbg: backgroundImage.hasImage,
    hasfg: foregroundImage.hasImage,
    bgIsTransformable: textOf(map.bgIsTransformable, 'false'),
    fgIsTransformable: textOf(map.fgIsTransformable, 'false'),
    bgimageTransparency: textOf(map.bgimageTransparency, '0'),
    fgimageTransparency: textOf(map.fgimageTransparency, '0'),
    bgImagePlacement: textOf(map.bgImagePlacement, '0'),
    fgImageTransform: textOf(map.fgImageTransform, '0'),
    /** Always 0: `mapStyleGuid` identifies the style. */
    mapStyle: '0',
    mapStyleGuid: map.mapStyles.id,
    rainbow: textOf(map.hasRainbowStyle, 'false'),
    color: colorOf(map.bgColor),
    ...userOf(settings),
  };
}
