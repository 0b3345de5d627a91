/** A relationship's label and a callout without shape or colours are the same thing to other editions. */
import { GuidD } from '../../foundation/guid.ts';
import { ETopicShape, ETopicType } from '../properties/enums.ts';
import type { DTextNode } from './lineRecords.ts';
import { copyOf, newRecord } from './schema.ts';
import { type DFont, fontSchema, htmlOfNote } from './smallRecords.ts';
import { type DTopic, topicSchema } from './topicRecord.ts';

const TRANSPARENT = '0x00000000';

const copyOfFont = (font: DFont | undefined) => font && copyOf(fontSchema, font);

/** Whether a callout looks like a label. */
export function canBeTextNode({ topicType, lineColor, fillColor, shape }: DTopic): boolean {
  return (
    topicType === ETopicType.calloutElement &&
    lineColor === TRANSPARENT &&
    fillColor === TRANSPARENT &&
    (shape === undefined || shape === ETopicShape.noShape)
  );
}

/** Whether a topic has anything that a label has no place for. */
export function carriesMoreThanText(topic: DTopic): boolean {
  const { note, link, imageId, customProperties, attachmentIds, boundaryIds, iconIds } = topic;
  return Boolean(
    (note && htmlOfNote(note)) ||
      link ||
      (imageId && !GuidD.isEmpty(imageId)) ||
      [customProperties, attachmentIds, boundaryIds, iconIds].some((list) => list.length > 0),
  );
}

export function asFreshTextNode({ guid, text, html, fontColor, font }: DTopic): DTextNode {
  return { guid: guid ?? GuidD.create(), text, html, fontColor, font: copyOfFont(font) };
}

/** For other editions, which show a label as such a callout. */
export function asFreshDTopic({ guid, text, html, fontColor, font }: DTextNode): DTopic {
  return newRecord(topicSchema, {
    guid: guid ?? GuidD.create(),
    topicType: ETopicType.calloutElement,
    shape: ETopicShape.noShape,
    lineColor: TRANSPARENT,
    fillColor: TRANSPARENT,
    text,
    html,
    fontColor,
    font: copyOfFont(font),
  });
}
