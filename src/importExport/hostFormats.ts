/** Lets a host app change the text, the picture and the formats of the selected topic. */
import { parseOptionalInt } from '../foundation/geometry/numbers.ts';
import { Guid } from '../foundation/guid.ts';
import { asText, parseRecord } from '../foundation/texts/json.ts';
import { group } from '../model/live/edit.ts';
import type { MindMap } from '../model/live/map.ts';
import { ImageType } from '../model/properties/enums.ts';
import { isTopicShape } from '../shapes/topicShapes.ts';
import { ImportingContext } from './importingContext.ts';

const IMAGE_TYPES: Readonly<Record<string, ImageType>> = {
  jpg: ImageType.jpegImage,
  svg: ImageType.svgImage,
};

const COLOR = /^(0x|#)([\da-f]{6}|[\da-f]{8})$/i;

/** What a host sends. */
export interface FormatsRequest {
  text?: string;
  /** The identifier of a stored or built-in picture. */
  image?: string;
  /** "png", "jpg" or "svg". */
  imageType?: string;
  /** The picture's own width and height, in pixels: "400,200". */
  imageSize?: string;
  /** The number of a `TopicShape`. */
  shape?: string;
  /** Colours are "0x" and six digits, or eight with the opacity last. */
  fillColor?: string;
  lineColor?: string;
  fontColor?: string;
  fontName?: string;
  fontSize?: string;
  /** "true" or "false". */
  fontBold?: string;
  fontItalic?: string;
}

/**
 * Takes a `FormatsRequest` as JSON. Without `text`, the topic's text becomes empty. Other missing or invalid values change
 * nothing.
 */
export function applyRequestedFormats(map: MindMap, json: string | undefined): void {
  const record = parseRecord(json);
  const topic = map.lastSelectedTopic;
  if (!record || !topic) return;
  const read = (name: keyof FormatsRequest) => asText(record[name]);
  const color = (name: keyof FormatsRequest) => (COLOR.test(read(name) ?? '') ? read(name) : undefined);
  const flag = (name: keyof FormatsRequest) => (read(name) === undefined ? undefined : read(name) === 'true');
  const shape = parseOptionalInt(read('shape'));
  const size = parseOptionalInt(read('fontSize')) ?? 0;
  const text = read('text') ?? '';
  const look = {
    fillColor: color('fillColor'),
    lineColor: color('lineColor'),
    fontColor: color('fontColor'),
  };
  const font = { name: read('fontName'), bold: flag('fontBold'), italic: flag('fontItalic') };
  group(map, () => {
    const context = new ImportingContext(map).with(topic);
    if (topic.text.getValue() !== text) context.text(text);
    context.image(Guid.read(record.image), IMAGE_TYPES[read('imageType') ?? ''] ?? ImageType.pngImage);
    context.imageSizeFromText(read('imageSize'));
    context.format('topic', {
      shape: shape !== undefined && isTopicShape(shape) ? shape : undefined,
      ...look,
    });
    context.format('font', { ...font, size: size > 0 ? size : undefined });
  });
}
