import { join, resolve } from 'node:path';
import multipart from '@fastify/multipart';
import staticFiles from '@fastify/static';
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { MAX_PICTURE_BYTES } from '../src/foundation/browser/sizeLimits.ts';
import { Call, type Service } from './calls/call.ts';
import { expectPublished } from './calls/publishCalls.ts';
import { TextSuggestions } from './calls/suggestions.ts';
import { guardFor } from './guards.ts';
import { addHeaders, POLICIES } from './headers.ts';
import { refusalPage } from './pages/htmlPage.ts';
import { findOwnPages } from './pages/ownPages.ts';
import { Refusal, refusalFor } from './refusal.ts';
import { ROUTES } from './routes.ts';
import type { ServiceSettings } from './settings.ts';
import { Rooms } from './sharing/rooms.ts';
import { acceptWebSockets } from './sharing/sockets.ts';
import { KeyedQueue, prepareFolder } from './store/files.ts';
import { MapStore } from './store/maps.ts';
import { PictureFiles } from './store/pictures.ts';
import { PublishedCopies } from './store/publishedCopies.ts';
import { tidyUp } from './store/tidyUp.ts';
import { Windows } from './store/windows.ts';

const MINUTE = 60_000;
const DAY = 86_400_000;

/** The built pages, and those of the version before an update: pages that are still open get their own scripts there. */
const pageFolders = ({ builtFolder }: ServiceSettings): [string, string] => [
  resolve(builtFolder, 'page'),
  resolve(builtFolder, 'before'),
];

async function openStores(settings: ServiceSettings): Promise<Service> {
  const folders = {
    maps: join(settings.dataFolder, 'maps'),
    pictures: join(settings.dataFolder, 'pictures'),
    shares: join(settings.dataFolder, 'shares'),
  };
  for (const folder of Object.values(folders)) await prepareFolder(folder);
  const maps = new MapStore(folders.maps);
  const turns = new KeyedQueue();
  return {
    settings,
    maps,
    windows: new Windows((key) => maps.folderOf(key)),
    pictures: new PictureFiles(folders.pictures),
    published: new PublishedCopies(folders.shares, (key) => maps.folderOf(key)),
    pageFolder: await findOwnPages(...pageFolders(settings)),
    turns,
    rooms: new Rooms(maps, turns),
    suggestions: new TextSuggestions(maps),
  };
}

/** Tidies up soon after the start and then once a day: a service may run for months, or for an hour a day. */
function keepTidy(app: FastifyInstance, { maps, pictures, turns }: Service): void {
  const tidy = () => void tidyUp(maps, pictures, turns).catch(console.warn);
  const timers = [setTimeout(tidy, MINUTE), setInterval(tidy, DAY)];
  app.addHook('onClose', async () => timers.forEach(clearTimeout));
}

/** People who follow an address get a page, and programs JSON. */
function refuse(
  { headers }: FastifyRequest,
  reply: FastifyReply,
  { status, message }: Refusal,
): FastifyReply {
  reply.code(status);
  if (!headers.accept?.includes('text/html')) return reply.send({ error: status, message });
  return reply
    .type('text/html; charset=utf-8')
    .header('content-security-policy', POLICIES.list)
    .send(refusalPage(message));
}

/** Puts the service together; the caller lets it listen. */
export async function createService(settings: ServiceSettings): Promise<FastifyInstance> {
  const service = await openStores(settings);
  const app = fastify({
    forceCloseConnections: true,
    routerOptions: { caseSensitive: false, ignoreTrailingSlash: true },
  });

  const guard = guardFor(settings);
  app.addHook('onRequest', async ({ headers, method, params, routeOptions }) => {
    const toChange = method !== 'GET' && method !== 'HEAD';
    const fromPublished = routeOptions.url === '/Shared/*';
    guard(headers, { toChange, fromPublished });
    // Frames of other sites may have the same origin, 'null'. So the link is checked before the request's body is read: without
    // one, nobody can keep the service busy with a long text.
    if (toChange && fromPublished) await expectPublished(service, (params as { '*': string })['*']);
  });
  acceptWebSockets(app, service, guard);
  keepTidy(app, service);
  app.addHook('onSend', addHeaders);
  app.setErrorHandler((error, request, reply) => {
    const refusal = refusalFor(error);
    if (refusal.status >= 500) console.error(`${request.method} ${request.url}:`, error);
    return refuse(request, reply, refusal);
  });
  app.setNotFoundHandler((request, reply) =>
    refuse(request, reply, new Refusal(404, 'There is nothing at this address.')),
  );

  // The editor posts map records under the content type of a form, so every body but an upload is read as text.
  app.removeAllContentTypeParsers();
  app.addContentTypeParser('*', { parseAs: 'string' }, (_request, body, done) => done(null, body));
  await app.register(multipart, { limits: { files: 1, fileSize: MAX_PICTURE_BYTES } });

  const built = resolve(settings.builtFolder);
  await app.register(staticFiles, { root: pageFolders(settings), index: false, preCompressed: true });
  const others = { decorateReply: false, index: false as const, preCompressed: true };
  await app.register(staticFiles, { ...others, root: join(built, 'scripts'), prefix: '/scripts/' });
  await app.register(staticFiles, {
    ...others,
    root: join(built, 'pictures', 'global'),
    prefix: '/global/',
    maxAge: 30 * DAY,
  });

  // Fills the cache: the first list reads the files of all maps, which may be thousands.
  app.addHook('onListen', async () => {
    service.maps.list().catch(() => {});
  });
  for (const [method, url, answer, bodyLimit] of ROUTES) {
    app.route({
      method,
      url,
      ...(bodyLimit ? { bodyLimit } : {}),
      handler: (request, reply) => answer(new Call(service, request, reply)),
    });
  }
  return app;
}
