// Lets pages into the rooms, over a WebSocket at /Editor/Share/<map>/<room>.
import { inflateSync } from 'node:zlib';
import type { FastifyInstance } from 'fastify';
import { type WebSocket, WebSocketServer } from 'ws';
import { MOST_MESSAGE_BYTES, PACKED } from '../../src/history/sharing/messages.ts';
import { SHARING_VERSION } from '../../src/history/sharing/version.ts';
import type { Service } from '../call.ts';
import type { Guard } from '../guards.ts';
import { readId } from '../ids.ts';
import type { Member } from './room.ts';

const PATH = /^\/Editor\/Share\/([^/]+)\/([^/]+)$/i;

/** Why the service ends a connection; pages know these numbers. */
const GONE = 4410;
const UNREADABLE = 4400;
/** The codes of a page that leaves by itself. */
const LEFT: ReadonlySet<number> = new Set([1000, 1001]);

/** In milliseconds. Whoever has not answered by the next pulse has lost the line. */
const PULSE = 10_000;

export function openRooms(app: FastifyInstance, service: Service, guard: Guard): void {
  const pages = new WebSocketServer({ noServer: true, maxPayload: MOST_MESSAGE_BYTES });
  app.server.on('upgrade', (request, socket, head) => {
    // One that breaks while it is refused must not end the service.
    socket.on('error', () => {});
    // What stands here need not be an address at all, and nothing above catches an error.
    const [path = '', query] = (request.url ?? '').split('?');
    const [, map = '', room = ''] = PATH.exec(path) ?? [];
    const searchParams = new URLSearchParams(query);
    const key = readId(map);
    try {
      // It begins with a GET, but leads to changes.
      guard(request.headers, { toChange: true });
    } catch {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    if (!key) socket.end('HTTP/1.1 404 Not Found\r\n\r\n');
    else {
      const visit = {
        key,
        room,
        page: searchParams.get('page') ?? '',
        readOnly: searchParams.has('read'),
        isOutdated: searchParams.get('version') !== SHARING_VERSION,
      };
      pages.handleUpgrade(request, socket, head, (socket) => letIn(service, socket, visit));
    }
  });
  const pulse = keepPulse(pages);
  app.addHook('preClose', async () => {
    clearInterval(pulse);
    // Pages come back at once. Whoever got in now would keep the service from ending.
    app.server.removeAllListeners('upgrade');
    for (const page of pages.clients) page.terminate();
    await service.rooms.close();
  });
}

interface Visit extends Pick<Member, 'page' | 'readOnly'> {
  readonly key: string;
  readonly room: string;
  /** It learns why when it asks what has become of the room. */
  readonly isOutdated: boolean;
}

function letIn({ rooms, turns }: Service, socket: WebSocket, visit: Visit): void {
  const { key, room: id, page, readOnly, isOutdated } = visit;
  const member: Member = {
    page,
    readOnly,
    send: (message) => socket.send(message),
    expel: () => socket.close(UNREADABLE),
    dismiss: () => socket.close(GONE),
  };
  // What comes before the room is found waits for it.
  const entering = turns
    .take(key, async () => {
      const room = isOutdated ? undefined : await rooms.letIn(key, id, member);
      if (!room) socket.close(GONE);
      return room;
    })
    .catch((error: unknown) => {
      console.error('A room could not be opened:', error);
      socket.terminate();
      return undefined;
    });
  socket.on('message', async (data, isBinary) => {
    const room = await entering;
    const message = isBinary && data instanceof Buffer ? unpacked(data) : undefined;
    if (message) await room?.hear(member, message);
    else socket.close(UNREADABLE);
  });
  socket.on('close', async (code) => {
    const room = await entering;
    if (room) rooms.leave(key, room, member, !LEFT.has(code));
  });
  // It ends by itself, and tells the page why.
  socket.on('error', () => {});
}

/** Nothing for what is damaged, or longer than a message may be. */
function unpacked(message: Buffer): Buffer | undefined {
  if (message[0] !== PACKED) return message;
  try {
    return inflateSync(message, { maxOutputLength: MOST_MESSAGE_BYTES });
  } catch {
    return undefined;
  }
}

/** Ends the connections of pages that have gone without a word. */
function keepPulse(pages: WebSocketServer): NodeJS.Timeout {
  const silent = new WeakSet<WebSocket>();
  const beat = () => {
    for (const page of pages.clients) {
      if (silent.has(page)) page.terminate();
      else {
        silent.add(page);
        page.once('pong', () => silent.delete(page));
        page.ping();
      }
    }
  };
  return setInterval(beat, PULSE).unref();
}
