/** Reads what the graph service answers: the door at which its nodes and edges are checked. */
import { GuidD } from '../../foundation/guid.ts';
import { asList, asNumber, asRecord, asText, type JsonRecord } from '../../foundation/json.ts';
import { type MapPoint, Point, Size } from '../../foundation/point.ts';
import { EImageType } from '../../model/properties/enums.ts';
import { placeOnMap } from '../importedPlaces.ts';
import { noteFromText } from '../richText.ts';

interface AnswerImage {
  readonly id: GuidD;
  readonly type: EImageType;
  readonly size: Size;
}

export interface AnswerNode {
  readonly ssid: string;
  /** The topic that it stands for, if it spells an identifier at all. */
  readonly id: GuidD | undefined;
  /** The text of a new topic. */
  readonly text: string;
  /** HTML as it came: whoever shows a note cleans it. */
  readonly note: string | undefined;
  readonly link: string | undefined;
  readonly image: AnswerImage | undefined;
  readonly group: string | undefined;
  readonly place: MapPoint | undefined;
  /** As it came, for the way back. */
  readonly record: JsonRecord;
}

export interface AnswerEdge {
  readonly id: GuidD | undefined;
  readonly hash: string | undefined;
  readonly label: string | undefined;
  /** Hangs the target on the source; others are relationships. */
  readonly isTie: boolean;
  /** The nodes at its ends. */
  readonly source: string;
  readonly target: string;
  readonly record: JsonRecord;
}

export interface Answer {
  /** Each node once, by the service's identifier. */
  readonly nodes: ReadonlyMap<string, AnswerNode>;
  readonly edges: readonly AnswerEdge[];
}

/** Nobody reads a longer one on a map. */
const LONGEST_TEXT = 2000;
const SMALLEST_IMAGE = 16;

/** Nothing when there is no graph in it. */
export function readAnswer(result: unknown): Answer | undefined {
  const graph = asRecord(result);
  if (!graph) return undefined;
  const nodes = new Map<string, AnswerNode>();
  for (const value of asList(graph.nodes)) {
    const node = readNode(asRecord(value) ?? {});
    if (node && !nodes.has(node.ssid)) nodes.set(node.ssid, node);
  }
  return { nodes, edges: asList(graph.edges).flatMap((value) => readEdge(asRecord(value) ?? {}) ?? []) };
}

function readNode(record: JsonRecord): AnswerNode | undefined {
  const ssid = asText(record.ssid);
  if (!ssid) return undefined;
  const [label, category, summary] = [record.label, record.category, record.summary].map(asText);
  const text = label && category ? `${category}: ${label}` : (label ?? '');
  return {
    ssid,
    id: GuidD.read(record.id),
    text: text.slice(0, LONGEST_TEXT),
    note: summary && noteFromText(summary),
    link: readLink(asList(record.uris)[0]),
    image: readImage(asRecord(record._ov_image) ?? {}),
    group: asText(record.group) || undefined,
    place: readPlace(asRecord(record.pos) ?? {}),
    record,
  };
}

function readEdge(record: JsonRecord): AnswerEdge | undefined {
  const [source, target, label, hash] = [record.source, record.target, record.label, record.hash].map(asText);
  if (!source || !target || source === target) return undefined;
  const isTie = record.direction === 'none';
  const ends = record.direction === 'source' ? { source: target, target: source } : { source, target };
  return { id: GuidD.read(record.id), hash: hash || undefined, label, isTie, ...ends, record };
}

/** A service of the web has no business with the files of this machine. */
function readLink(value: unknown): string | undefined {
  const link = asText(value)?.trim();
  return link && !/^file:/i.test(link) ? link : undefined;
}

function readImage({ image_id, image_type, width, height }: JsonRecord): AnswerImage | undefined {
  const id = GuidD.read(image_id);
  const type = asNumber(image_type) ?? EImageType.pngImage;
  if (!id || !(type in EImageType)) return undefined;
  const [w, h] = [width, height].map((value) => Math.max(SMALLEST_IMAGE, asNumber(value) ?? 0));
  return { id, type, size: new Size(w, h) };
}

function readPlace({ x, y }: JsonRecord): MapPoint | undefined {
  const [left, top] = [asNumber(x), asNumber(y)];
  return left === undefined || top === undefined ? undefined : placeOnMap(new Point(left, top));
}
