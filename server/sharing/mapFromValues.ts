/**
 * When both records of a map are lost, the room's values still hold what people have written. This makes a record with the topics
 * to which those values belong.
 */
import { randomUUID } from 'node:crypto';
import { applyUpdate, Doc } from 'yjs';
import { TopicType } from '../../src/model/properties/enums.ts';
import { TEXT } from '../../src/sharing/conflicts/words.ts';
import { VALUES_NAME } from '../../src/sharing/transport/messages.ts';
import { ASPECT, MAP_ID, readKey, readValue } from '../../src/sharing/values.ts';
import { type MapText, readMapText } from '../store/mapText.ts';
import { salvage } from './salvage.ts';

/** Returns undefined when nobody has written anything. */
export function mapFromValues(updates: readonly Uint8Array[], mapName = ''): MapText | undefined {
  const doc = new Doc();
  applyUpdate(doc, salvage(updates, []));
  /** Items that the values themselves create, so the record doesn't need them. */
  const created = new Set<string>([MAP_ID]);
  /** How often the values mention each topic. */
  const mentions = new Map<string, number>();
  const mention = (id: string) => mentions.set(id, (mentions.get(id) ?? 0) + 1);
  for (const [key, written] of doc.getMap(VALUES_NAME)) {
    const { id = MAP_ID, aspect } = readKey(key) ?? {};
    if (aspect === ASPECT.record) created.add(id);
    if (aspect === TEXT) mention(id);
    if (aspect === ASPECT.parent) mention(readValue(written)?.text?.split(';')[0] || MAP_ID);
  }
  if (mentions.size === 0) return undefined;
  const lost = [...mentions].filter(([id]) => !created.has(id)).sort(([, a], [, b]) => b - a);
  if (lost.length === 0) lost.push([randomUUID(), 0]);
  // The topic that is mentioned most often is taken for the central one, since it has the most children.
  const topics = lost.map(([guid], at) => ({
    guid,
    topicType: at === 0 ? TopicType.centralElement : TopicType.floatingElement,
  }));
  return { ...readMapText(JSON.stringify({ name: mapName, topics })), isCut: true };
}
