/** The requests to the graph service, and its answers. Members are sent in the order in which they are declared here. */

export interface SpiderPoint {
  readonly x: number;
  readonly y: number;
}

export interface SpiderSize {
  readonly w: number;
  readonly h: number;
}

/** A picture that the service has for a topic. */
export interface SpiderImage {
  /** Its id in the service's library. */
  readonly image_id: string | null;
  /** An `ImageType`. */
  readonly image_type: number;
  /** In pixels. */
  readonly width: number;
  readonly height: number;
}

/** A tie between a topic and its parent, or a relationship. */
export interface SpiderEdge {
  /** The id of the relationship, or those of parent and child with "|" between them. */
  readonly id: string | null;
  /** The service's own identifier. */
  readonly hash: string | null;
  /** True if source and target are ids of topics and not of nodes. The editor never sends such edges. */
  readonly _guids: boolean;
  readonly label: string | null;
  readonly source: string | null;
  readonly target: string | null;
  /** "none" is a tie from a parent to its child. */
  readonly direction: 'none' | 'both' | 'source' | 'target' | null;
}

/** A topic as a node. Nodes from earlier answers are sent back with all members that the service has given them. */
export interface SpiderNode {
  /** The identifier of the topic. */
  readonly id: string;
  /** The service's own identifier, by which edges name the node. */
  readonly ssid: string | null;
  readonly label: string | null;
  readonly summary: string | null;
  readonly category: string | null;
  readonly group: string | null;
  readonly flags: null;
  /** The left top corner on the map; without it, the service finds a place. */
  readonly pos: SpiderPoint | null;
  readonly size: SpiderSize | null;
  readonly image_mime: null;
  readonly image_data: null;
  readonly _ov_image: SpiderImage | null;
  readonly uris: readonly string[] | null;
}

export interface SpiderGraph {
  readonly nodes: readonly object[];
  /** Only edges from earlier answers. The user's own ties and relationships are not sent. */
  readonly edges: readonly object[];
  readonly size: null;
}

/** The map and the kind of user that a request comes from. */
export interface TessalyMetaData {
  /** Empty for a map that has never been saved. */
  readonly mapKey: string;
  readonly anonymous: boolean;
}

export interface SpiderGraphState {
  readonly state: SpiderGraph | null;
  /** The nodes to explore, by the service's own identifiers. */
  readonly ssid: readonly string[] | null;
  /** How much to answer (see `detailsOf`); for speech, the text. */
  readonly details: string;
}

export interface SpiderRequest {
  readonly _ov_meta: TessalyMetaData;
  readonly request_type: 'Enrich' | 'Lookup' | 'Explore' | 'Layout' | 'Speech';
  readonly request_data: SpiderGraphState;
}

/** The editor reads only the result. */
export interface SpiderResponse {
  readonly _ov_meta: TessalyMetaData | null;
  readonly status: string | null;
  readonly error: string | null;
  readonly elapsed_ms: number;
  readonly request_type: string | null;
  readonly request_data: SpiderGraphState | null;
  readonly result: SpiderGraph | null;
}

const FULL = 'full';
const DETAILS: Readonly<Record<number, string>> = { 1: 'minimal', 2: 'medium' };

/** The `details` of a request: level 1 for little, 2 for more, anything else for all. */
export const detailsOf = (level: number): string => DETAILS[level] ?? FULL;

export const createRequest = (
  _ov_meta: TessalyMetaData,
  request_type: SpiderRequest['request_type'] = 'Enrich',
  { state = null, ssid = null, details = FULL }: Partial<SpiderGraphState> = {},
): SpiderRequest => ({ _ov_meta, request_type, request_data: { state, ssid, details } });

export const createLookupRequest = (meta: TessalyMetaData, state: SpiderGraph) =>
  createRequest(meta, 'Lookup', { state });

export const createExploreRequest = (
  meta: TessalyMetaData,
  state: SpiderGraph,
  ssid: readonly string[],
  level: number,
) => createRequest(meta, 'Explore', { state, ssid, details: detailsOf(level) });

export const createLayoutRequest = (meta: TessalyMetaData, state: SpiderGraph) =>
  createRequest(meta, 'Layout', { state });

export const createSpeechRequest = (meta: TessalyMetaData, text: string) =>
  createRequest(meta, 'Speech', { details: text });
