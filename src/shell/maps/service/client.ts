/** The editor's calls to the hosting service. */
import { NETWORK_LIMIT_MESSAGE, PAYLOAD_TOO_LARGE } from '../../../foundation/browser/networkLimit.ts';
import { parseJsonp, parseRecord } from '../../../foundation/texts/json.ts';
import type { ServiceIds } from '../identity.ts';

type Method = 'GET' | 'POST';

/** Method, path, and the names of the values in the query. */
const CALLS = {
  load: ['GET', '/Editor/Load', 'mapKey', 'mapInstanceId', 'share', 'version'],
  forceOpen: ['POST', '/UserSpace/ForceOpen', 'mapKey', 'readOnly'],
  /** Brings a deleted map back. */
  restore: ['POST', '/Editor/Restore', 'mapKey'],
  /** Restores the room of an open map when the service has lost it. */
  beginAgain: ['POST', '/Editor/BeginAgain', 'mapKey', 'version'],
  /**
   * Closes a map; a draft is deleted, and an `unchanged` new map unless somebody has written there. `middle` is the central topic's
   * text, saved or not: the list shows it for unnamed maps.
   */
  discard: ['POST', '/Editor/Discard', 'mapKey', 'mapInstanceId', 'room', 'draft', 'middle'],
  /** The list of maps shows this picture until the map is saved, or its changes are discarded. */
  keepPicture: ['POST', '/Editor/KeepPicture', 'mapKey'],
  template: ['GET', '/Editor/GetTemplate', 'templateId'],
  /** `attempt` is the same in all tries to store one new map, since only the answer to an earlier one may have been lost. */
  firstSave: ['POST', '/Editor/FirstSave', 'close', 'share', 'attempt'],
  mapCreated: ['GET', '/Editor/MapCreated'],
  save: ['POST', '/Editor/Save', 'mapKey', 'mapInstanceId', 'overwrite', 'close', 'room', 'state', 'version'],
  exchange: ['POST', '/Editor/Exchange', 'mapKey', 'room', 'page', 'version'],
  openFile: ['POST', '/Editor/OpenAsAnonymous', 'mapKey'],
  uploadImageWithUrl: ['POST', '/Editor/UploadImageWithUrl', 'mapKey', 'anonymous', 'path', 'imageUrl'],
  constructWeb: ['POST', '/Spider/ConstructWeb'],
  /** Asks an external graph service. Its answer is JSON inside a function call (JSONP), which is parsed and not run. */
  constructWebWrapped: [
    ...(['GET', '/Spider/ConstructWeb', 'jsonpCallback'] as const),
    ...(['_ov_meta', 'request_type', 'request_data'] as const),
  ],
  layoutWeb: ['POST', '/Spider/LayoutWeb'],
  uploadImageWithData: ['POST', '/Editor/UploadImageWithData', 'mapKey', 'anonymous', 'path'],
  lackingPictures: ['POST', '/Editor/LackingPictures'],
  preparePublishing: ['POST', '/Editor/SocialSharePrepare', 'mapKey'],
  publish: ['POST', '/Editor/SocialShareUpload', 'mapKey', 'htmlKey', 'pngKey'],
} as const satisfies Record<string, readonly [Method, string, ...string[]]>;

type Calls = typeof CALLS;
export type CallName = keyof Calls;
type QueryOf<N extends CallName> = Calls[N] extends readonly [Method, string, ...infer Names extends string[]]
  ? Readonly<Record<Names[number], string | boolean>>
  : never;

export type ReplyRecord = Readonly<Record<string, unknown>>;

export type Reply =
  | { readonly kind: 'done'; readonly record: ReplyRecord; readonly text: string }
  /** The service answered that it will not, with a number that the call's own table explains. */
  | { readonly kind: 'error'; readonly error: number; readonly record: ReplyRecord }
  /** The user has logged out elsewhere, which ends this map's opening. */
  | { readonly kind: 'loggedOut' }
  /** No connection, no answer in time, or a refusal, perhaps with a reason. After a final one, another try at once would fail as well. */
  | { readonly kind: 'failed'; readonly reason?: string; readonly isFinal?: boolean };

export type Fault = Extract<Reply, { kind: 'failed' }>;

/**
 * Whether the call may go well a while later: when there is a connection again, or space on the service's disk. The service always
 * gives a reason. Without one, a proxy has refused, as when its login has run out: it may let a later try through.
 */
export const canRetry = (reply: Reply): reply is Fault =>
  reply.kind === 'failed' && !(reply.isFinal && reply.reason);

export type Done = Extract<Reply, { kind: 'done' }>;

/** Timeout of a request in milliseconds, so that a progress message doesn't stay for ever. */
const TIMEOUT = 60_000;
/** Characters that a slow connection sends in a millisecond: large maps get a longer timeout. */
const SLOW_LINE = 10;

export function addressOf<N extends CallName>(name: N, query: QueryOf<N>): string {
  const [, path] = CALLS[name];
  const values = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return values.length > 0 ? `${path}?${values.join('&')}` : path;
}

/** Tells the service that this window has closed a map. Also works while the page is being closed. */
export function tellClosed(
  { mapKey, mapInstanceId }: ServiceIds,
  draft: boolean | 'unchanged' = false,
  middle = '',
): void {
  navigator.sendBeacon(addressOf('discard', { mapKey, mapInstanceId, room: '', draft, middle }));
}

/** Sends a picture of a map, in Base64. Also works while the page is being closed; browsers take up to 64 KB then. */
export function sendPicture({ mapKey }: ServiceIds, picture: string): void {
  navigator.sendBeacon(addressOf('keepPicture', { mapKey }), picture);
}

export class ServiceClient {
  constructor(private readonly fetch: typeof globalThis.fetch) {}

  /** Never rejects: see `Reply`. */
  async call<N extends CallName>(
    name: N,
    query: QueryOf<N>,
    body?: string,
    timeout = TIMEOUT + Math.ceil((body?.length ?? 0) / SLOW_LINE),
  ): Promise<Reply> {
    const [method] = CALLS[name];
    try {
      const response = await this.fetch(addressOf(name, query), {
        method,
        cache: 'no-store',
        signal: AbortSignal.timeout(timeout),
        ...(body !== undefined && {
          body,
          headers: { 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' },
        }),
      });
      return readReply(response, await response.text());
    } catch {
      return { kind: 'failed' };
    }
  }
}

function readReply({ ok, status, headers }: Response, text: string): Reply {
  const record = parseJsonp(text);
  if (!ok) {
    const reason = record?.message ?? (status === PAYLOAD_TOO_LARGE ? NETWORK_LIMIT_MESSAGE : undefined);
    return { kind: 'failed', isFinal: status < 500, ...(typeof reason === 'string' && { reason }) };
  }
  if (parseRecord(headers.get('X-Responded-JSON') ?? '')?.status === 401) return { kind: 'loggedOut' };
  if (!record) return { kind: 'failed' };
  const { error } = record;
  return typeof error === 'number' && error !== 0
    ? { kind: 'error', error, record }
    : { kind: 'done', record, text };
}
