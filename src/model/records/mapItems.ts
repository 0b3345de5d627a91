/** Topics, relationships and boundaries in one list, each with its kind, since a record does not tell its own. */

import { Point } from '../../foundation/geometry/point.ts';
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
  /** `middle` is where the middle of a copied line was. */
  | { kind: 'relationship'; record: RelationshipRecord; middle?: Point | undefined }
  | { kind: 'boundary'; record: BoundaryRecord };

function write(item: MapItemRecord): string {
  if (item.kind === 'topic')
    return toXml(topicSchema, item.record, item.box && attributeText('box', boxText(item.box)));
  if (item.kind === 'relationship')
    return toXml(
      relationshipSchema,
      item.record,
      item.middle && attributeText('middle', pointText(item.middle)),
    );
  return toXml(boundarySchema, item.record);
}

const boxText = ({ x, y, width, height }: Rect): string => [x, y, width, height].join();
const pointText = ({ x, y }: Point): string => [x, y].join();

/** Undefined if another program has written something else there. */
function readNumbers(text: string | null, count: number): number[] | undefined {
  const numbers = text?.split(',').map(Number) ?? [];
  return numbers.length === count && numbers.every(Number.isFinite) ? numbers : undefined;
}

function readBox(text: string | null): Rect | undefined {
  const numbers = readNumbers(text, 4) ?? [];
  const [, , width = 0, height = 0] = numbers;
  return width > 0 && height > 0 ? new Rect(...numbers) : undefined;
}

function readPoint(text: string | null): Point | undefined {
  const numbers = readNumbers(text, 2);
  return numbers && new Point(...numbers);
}

function read(element: XmlElement): MapItemRecord {
  const kind = nameOf(element);
  if (kind === 'topic') {
    return { kind, record: fromXml(topicSchema, element), box: readBox(element.getAttribute('box')) };
  }
  if (kind === 'relationship') {
    const middle = readPoint(element.getAttribute('middle'));
    return { kind, record: fromXml(relationshipSchema, element), middle };
  }
  return { kind: 'boundary', record: fromXml(boundarySchema, element) };
}

/** The form for clipboards: XML only, no JSON. */
export const mapItemList: Member<MapItemRecord[]> = {
  initial: () => [],
  element: xmlList(write, ['relationship', 'boundary', 'topic'], read),
};
