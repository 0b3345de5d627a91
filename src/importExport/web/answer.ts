/** Reads and checks the nodes and edges in an answer of the graph service. */
import { type MapPoint, Point, Size } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { asList, asNumber, asRecord, asText, type JsonRecord } from '../../foundation/texts/json.ts';
import { ImageType } from '../../model/properties/enums.ts';
import { noteFromText } from '../formattedText.ts';
import { validPlace } from '../importedPlaces.ts';

interface AnswerImage {
  readonly id: Guid;
  readonly type: ImageType;
  readonly size: Size;
}

export interface AnswerNode {
  readonly ssid: string;
  /** The id of the topic that it stands for, if it is a valid one. */
  readonly id: Guid | undefined;
  /** The text of a new topic. */
  readonly text: string;
  /** HTML, unchanged. It is made safe when the note is shown. */
  readonly note: string | undefined;
  readonly link: string | undefined;
  readonly image: AnswerImage | undefined;
  readonly group: string | undefined;
  readonly place: MapPoint | undefined;
  /** The node as the service sent it, to be sent back with the next request. */
  readonly record: JsonRecord;
}

export interface AnswerEdge {
  readonly id: Guid | undefined;
  readonly hash: string | undefined;
  readonly label: string | undefined;
  /** The target becomes a child of the source. Other edges are relationships. */
  readonly isTie: boolean;
  /** The `ssid` of the nodes at its ends. */
  readonly source: string;
  readonly target: string;
  readonly record: JsonRecord;
}

export interface Answer {
  /** By `ssid`, the service's own id. */
  readonly nodes: ReadonlyMap<string, AnswerNode>;
  readonly edges: readonly AnswerEdge[];
}

/** Longer texts of topics are cut. */
const MAX_TEXT_LENGTH = 2000;
const MIN_IMAGE_SIZE = 16;

/** Returns undefined when the answer contains no graph. */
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
    id: Guid.read(record.id),
    text: text.slice(0, MAX_TEXT_LENGTH),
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
  return { id: Guid.read(record.id), hash: hash || undefined, label, isTie, ...ends, record };
}

/** Drops links to files: a web service must not link to files on the user's machine. */
function readLink(value: unknown): string | undefined {
  const link = asText(value)?.trim();
  return link && !/^file:/i.test(link) ? link : undefined;
}

function readImage({ image_id, image_type, width, height }: JsonRecord): AnswerImage | undefined {
  const id = Guid.read(image_id);
  const type = asNumber(image_type) ?? ImageType.pngImage;
  if (!id || !(type in ImageType)) return undefined;
  const [w, h] = [width, height].map((value) => Math.max(MIN_IMAGE_SIZE, asNumber(value) ?? 0));
  return { id, type, size: new Size(w, h) };
}

function readPlace({ x, y }: JsonRecord): MapPoint | undefined {
  const [left, top] = [asNumber(x), asNumber(y)];
  return left === undefined || top === undefined ? undefined : validPlace(new Point(left, top));
}
