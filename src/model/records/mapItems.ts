/** Topics, relationships and boundaries in one list, each with its kind, since a record does not tell its own. */

import { Rect } from '../../foundation/geometry/rect.ts';
import {
  type BoundaryRecord,
  boundarySchema,
  type RelationshipRecord,
  relationshipSchema,
} from './lineRecords.ts';
import { xmlList } from './members.ts';
import { fromXml, type Member, toXml } from './schema.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';
import { attributeText, nameOf, type XmlElement } from './xml.ts';

export type MapItemRecord =
  /** `box` is where a copied topic was. */
  | { kind: 'topic'; record: TopicRecord; box?: Rect | undefined }
  | { kind: 'relationship'; record: RelationshipRecord }
  | { kind: 'boundary'; record: BoundaryRecord };

function write(item: MapItemRecord): string {
  if (item.kind === 'topic')
    return toXml(topicSchema, item.record, item.box && attributeText('box', boxText(item.box)));
  if (item.kind === 'relationship') return toXml(relationshipSchema, item.record);
  return toXml(boundarySchema, item.record);
}

const boxText = ({ x, y, width, height }: Rect): string => [x, y, width, height].join();

/** Undefined if another program has written something else there. */
function readBox(text: string | null): Rect | undefined {
  const numbers = text?.split(',').map(Number) ?? [];
  const [, , width = 0, height = 0] = numbers;
  const isBox = numbers.length === 4 && numbers.every(Number.isFinite) && width > 0 && height > 0;
  return isBox ? new Rect(...numbers) : undefined;
}

function read(element: XmlElement): MapItemRecord {
  const kind = nameOf(element);
  if (kind === 'topic') {
    return { kind, record: fromXml(topicSchema, element), box: readBox(element.getAttribute('box')) };
  }
  if (kind === 'relationship') return { kind, record: fromXml(relationshipSchema, element) };
  return { kind: 'boundary', record: fromXml(boundarySchema, element) };
}

/** The form for clipboards: XML only, no JSON. */
export const mapItemList: Member<MapItemRecord[]> = {
  initial: () => [],
  element: xmlList(write, ['relationship', 'boundary', 'topic'], read),
};
