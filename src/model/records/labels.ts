/** A relationship's label and a callout without shape or colours are the same thing to other editions. */
import { Guid } from '../../foundation/guid.ts';
import { TopicShape, TopicType } from '../properties/enums.ts';
import type { TextNodeRecord } from './lineRecords.ts';
import { copyOf, newRecord } from './schema.ts';
import { type FontRecord, fontSchema, htmlOfNote } from './smallRecords.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';

const TRANSPARENT = '0x00000000';

const copyOfFont = (font: FontRecord | undefined) => font && copyOf(fontSchema, font);

/** Whether a callout looks like a label. */
export function canBeTextNode({ topicType, lineColor, fillColor, shape }: TopicRecord): boolean {
  return (
    topicType === TopicType.calloutElement &&
    lineColor === TRANSPARENT &&
    fillColor === TRANSPARENT &&
    (shape === undefined || shape === TopicShape.noShape)
  );
}

/** Whether a topic has anything that a label has no place for. */
export function carriesMoreThanText(topic: TopicRecord): boolean {
  const { note, link, imageId, customProperties, attachmentIds, boundaryIds, iconIds } = topic;
  return Boolean(
    (note && htmlOfNote(note)) ||
      link ||
      (imageId && !Guid.isEmpty(imageId)) ||
      [customProperties, attachmentIds, boundaryIds, iconIds].some((list) => list.length > 0),
  );
}

export function toTextNode({ guid, text, html, fontColor, font }: TopicRecord): TextNodeRecord {
  return { guid: guid ?? Guid.create(), text, html, fontColor, font: copyOfFont(font) };
}

/** The callout that looks like this label. */
export function toCallout({ guid, text, html, fontColor, font }: TextNodeRecord): TopicRecord {
  return newRecord(topicSchema, {
    guid: guid ?? Guid.create(),
    topicType: TopicType.calloutElement,
    shape: TopicShape.noShape,
    lineColor: TRANSPARENT,
    fillColor: TRANSPARENT,
    text,
    html,
    fontColor,
    font: copyOfFont(font),
  });
}
