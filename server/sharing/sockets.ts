/** Lets pages into the rooms, over a WebSocket at /Editor/Share/<map>/<room>. */
import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { WebSocketServer } from 'ws';
import { MAX_MESSAGE_BYTES } from '../../src/sharing/transport/messages.ts';
import { SHARING_VERSION } from '../../src/sharing/version.ts';
import { CloseCode } from '../../src/shell/maps/service/errorNumbers.ts';
import type { Service } from '../calls/call.ts';
import type { Guard } from '../guards.ts';
import { readId } from '../ids.ts';
import { PageConnection, type PageConnectionParts } from './pageConnection.ts';
import type { RoomMember } from './room.ts';

const PATH = /^\/Editor\/Share\/([^/]+)\/([^/]+)$/i;

/** The codes of a page that leaves by itself. */
const LEFT: ReadonlySet<number> = new Set([1000, 1001]);

export function acceptWebSockets(app: FastifyInstance, service: Service, guard: Guard): void {
  const webSocketServer = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES });
  app.server.on('upgrade', (request, socket, head) => {
    // Without a listener, a connection that breaks while it is refused would end the service.
    socket.on('error', () => {});
    // A client that never closes its side would hold the connection, and keep the service from ending.
    const refuse = (status: string) => socket.end(`HTTP/1.1 ${status}\r\n\r\n`, () => socket.destroy());
    // Not parsed as a URL: the request may hold anything here, and nothing above catches an error.
    const [path = '', query] = (request.url ?? '').split('?');
    const [, map = '', room = ''] = PATH.exec(path) ?? [];
    const searchParams = new URLSearchParams(query);
    const key = readId(map);
    try {
      // It begins with a GET, but leads to changes.
      guard(request.headers, { toChange: true });
    } catch {
      refuse('403 Forbidden');
      return;
    }
    if (!key) refuse('404 Not Found');
    else {
      const visit = {
        key,
        room,
        page: searchParams.get('page') ?? '',
        readOnly: searchParams.has('read'),
        isOutdated: searchParams.get('version') !== SHARING_VERSION,
        pieces: searchParams.get('pieces'),
      };
      const wire = socket as Socket;
      webSocketServer.handleUpgrade(request, wire, head, (socket) =>
        letIn(service, { ...visit, socket, wire }),
      );
    }
  });
  app.addHook('preClose', async () => {
    // Pages connect again at once, and a new connection would keep the service from ending.
    app.server.removeAllListeners('upgrade');
    for (const page of webSocketServer.clients) page.terminate();
    await service.rooms.close();
  });
}

interface Visit extends Pick<RoomMember, 'page' | 'readOnly'>, Omit<PageConnectionParts, 'hear' | 'leave'> {
  readonly key: string;
  readonly room: string;
  /** The page is from before an update. It is turned away here, and learns why when it asks for the room (`beginAgain`). */
  readonly isOutdated: boolean;
}

function letIn({ rooms, turns }: Service, visit: Visit): void {
  const { key, room: id, page, readOnly, isOutdated, socket } = visit;
  const connection = new PageConnection({
    ...visit,
    async hear(message) {
      const room = await entering;
      if (message) await room?.hear(member, message);
      else socket.close(CloseCode.refused);
    },
    async leave(code) {
      const room = await entering;
      if (room) rooms.leave(key, room, member, !LEFT.has(code));
    },
  });
  const member: RoomMember = {
    page,
    readOnly,
    send: (message) => connection.send(message),
    expel: () => socket.close(CloseCode.refused),
    dismiss: () => socket.close(CloseCode.gone),
  };
  // Messages that come before the room is found wait for it.
  const entering = turns
    .run(key, async () => {
      const room = isOutdated ? undefined : await rooms.letIn(key, id, member);
      if (!room) socket.close(CloseCode.gone);
      return room;
    })
    .catch((error: unknown) => {
      console.error('A room could not be opened:', error);
      socket.terminate();
      return undefined;
    });
}
