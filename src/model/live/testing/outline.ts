import { TopicType } from '../../properties/enums.ts';
import { type MapRecord, mapSchema } from '../../records/mapDocument.ts';
import { newRecord } from '../../records/schema.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { type TopicRecord, topicSchema } from '../../records/topicRecord.ts';

/**
 * A stored map from an indented outline. The first root is the central topic, others float, and a name in parentheses
 * is a callout. Topics have their name as text, `idOf(name)` as identifier, and places beside each other.
 */
export function mapOf(outline: string, values: Partial<MapRecord> = {}): MapRecord {
  const topics: TopicRecord[] = [];
  const above: { depth: number; name: string }[] = [];
  for (const [row, line] of outline
    .split('\n')
    .filter((text) => text.trim())
    .entries()) {
    const name = line.trim().replace(/^\((.*)\)$/, '$1');
    const depth = line.search(/\S/);
    while ((above.at(-1)?.depth ?? -1) >= depth) above.pop();
    const parent = above.at(-1);
    topics.push(
      newRecord(topicSchema, {
        guid: idOf(name),
        text: name,
        topicType: typeOf(name !== line.trim(), parent !== undefined, row === 0),
        refId: parent && idOf(parent.name),
        posReal: `${200 * above.length},${60 * row}`,
      }),
    );
    above.push({ depth, name });
  }
  return newRecord(mapSchema, { topics, ...values });
}

function typeOf(isCallout: boolean, hasParent: boolean, isFirst: boolean): TopicType {
  if (isCallout) return TopicType.calloutElement;
  if (hasParent) return TopicType.topicElement;
  return isFirst ? TopicType.centralElement : TopicType.floatingElement;
}
