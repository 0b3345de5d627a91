/**
 * What copy and cut take along. It stays in the page, also when another map is opened, and travels to other pages as XML
 * and to other programs as plain text.
 */
import { Guid } from '../../../foundation/guid.ts';
import { type MapItemRecord, mapItemList } from '../../records/mapItems.ts';
import { guid, listOf, withDefault, withInitial } from '../../records/members.ts';
import { fromXml, type Member, newRecord, schemaOf, toXmlText } from '../../records/schema.ts';
import { parseXml, type XmlElement, type XmlParser } from '../../records/xml.ts';
import type { MindMap } from '../map.ts';
import { type PastedPictures, PICTURE_LISTS } from '../pictures/pastedPictures.ts';

/** One copied item and all that hangs on it, in an order in which a map can take them in one by one. */
export interface DataItems {
  guid: Guid;
  /** Outlines of topics and labels of relationships. Not part of the XML. */
  text: string | undefined;
  items: MapItemRecord[];
}

/** The copied items by their kind, in the order in which they were selected. */
export interface ClipboardData extends PastedPictures {
  /** Tells content of this editor from that of others. */
  app: Guid;
  guid: Guid;
  /** Always empty; readers of other editions expect it. */
  boundaryForDeleteId: Guid;
  boundaryStartingData: DataItems[];
  topicStartingData: DataItems[];
  relationStartingData: DataItems[];
}

const APP = Guid.from('F2CEFA6C-893B-4C8F-99EF-6FF770766469');

const notStored: Member<string | undefined> = { initial: () => undefined };
export const dataItemsSchema = schemaOf<DataItems>('dataItems', {
  guid: withDefault(guid, Guid.empty),
  text: notStored,
  items: mapItemList,
});
const groups = listOf(dataItemsSchema);

const clipboardSchema = schemaOf<ClipboardData>('clipboardData', {
  app: withInitial(withDefault(guid, Guid.empty), APP),
  guid: withDefault(guid, Guid.empty),
  boundaryForDeleteId: withDefault(guid, Guid.empty),
  boundaryStartingData: groups,
  topicStartingData: groups,
  relationStartingData: groups,
  ...PICTURE_LISTS,
});

export const newClipboardData = (content: Partial<ClipboardData>): ClipboardData =>
  newRecord(clipboardSchema, { guid: Guid.create(), ...content });

export interface Cut {
  readonly object: ClipboardData | null;
  /** The map from which it was cut. */
  readonly map: Guid;
  /** Whether the user has not undone the cut. Missing if it was made on an earlier page. */
  isInEffect?: () => boolean;
  /** Whether the user has pasted it, and not undone that. */
  isPasted?: () => boolean;
}

/** Returns a check whether the map's last step is still in effect. It also works once the map was reopened with another history. */
export function lastStepCheck({ stack }: MindMap): () => boolean {
  const step = stack.lastStep;
  return () => stack.isInEffect(step);
}

interface Clipboard {
  object: ClipboardData | null;
  lastActionWasCut: boolean;
  cut?: Cut | undefined;
}

/** The page's own clipboard. */
export const clipboard: Clipboard = { object: null, lastActionWasCut: false };

export const clipboardToXml = (data: ClipboardData, modelHost?: string): string =>
  toXmlText(clipboardSchema, data, modelHost);

/** Reads XML text or its root element. Null if it is no XML, or was not copied in this editor. */
export function clipboardFromXml(source: string | XmlElement, parser?: XmlParser): ClipboardData | null {
  if (source === '') return null;
  const root = typeof source === 'string' ? parseXml(source, parser) : source;
  const data = root && fromXml(clipboardSchema, root);
  return data?.app === APP ? data : null;
}

/** Outlines of higher topics come first. */
export function clipboardToText(data: ClipboardData): string {
  const outlines = data.topicStartingData.toSorted((a, b) => depthOf(a) - depthOf(b));
  return [...outlines, ...data.boundaryStartingData, ...data.relationStartingData]
    .flatMap(({ text }) => text || [])
    .join('\r\n');
}

const depthOf = ({ items: [first] }: DataItems) => (first?.kind === 'topic' ? first.record._level : 0);
