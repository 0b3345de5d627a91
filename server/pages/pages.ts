import { randomUUID } from 'node:crypto';
import type { FastifyReply } from 'fastify';
import { base64urlsafe } from '../../src/foundation/texts/codecs.ts';
import type { Call } from '../calls/call.ts';
import { addressToOpen, LIST_ADDRESS } from '../calls/mapCalls.ts';
import { POLICIES } from '../headers.ts';
import { readId } from '../ids.ts';
import { cleanPersonName, ensurePerson, keepPerson } from '../person.ts';
import { Refusal } from '../refusal.ts';
import { readPictureFormat } from '../store/pictureFormat.ts';
import { listTemplates } from '../store/templates.ts';
import { cleanName, DEFAULT_NAME } from '../titles.ts';
import { type ListedMap, type ListNotice, listPage } from './listPage.ts';
import { LIST_SCRIPT } from './listScript.ts';

/** Once a map is stored, renamed or damaged, its address may lead elsewhere. So browsers ask each time, also for "Back". */
const sendPage = async ({ reply, service }: Call, file: string): Promise<FastifyReply> =>
  reply
    .header('cache-control', 'no-store')
    .sendFile(file, await service.pageFolder(), { cacheControl: false });

export const redirectToList = async ({ reply }: Call): Promise<unknown> => reply.redirect(LIST_ADDRESS, 303);

export async function list(call: Call): Promise<unknown> {
  const { service, request, reply } = call;
  const person = ensurePerson(request, reply, service.settings);
  const maps = await mapsByLastWork(service);
  return reply
    .type('text/html; charset=utf-8')
    .header('content-security-policy', POLICIES.list)
    .header('cache-control', 'no-store')
    .send(
      listPage({
        maps,
        templates: await listTemplates(service.settings.templateFolder),
        person: person.name,
        notice: await readNews(call, maps),
        chosen: call.query('menu'),
        now: new Date(),
      }),
    );
}

/** The maps by their last change, also by those that nobody has saved yet: people look for these at the top. */
async function mapsByLastWork({ maps, rooms }: Call['service']): Promise<ListedMap[]> {
  const found = (await maps.list()).map(async (map) => {
    const work = await rooms.lastWork(map.key);
    if (!work || work <= map.changed) return map;
    return { ...map, changed: work, drawn: (await maps.whenLeft(map.key))?.getTime() ?? 0 };
  });
  return (await Promise.all(found)).sort((a, b) => b.changed.getTime() - a.changed.getTime());
}

/** The message about what somebody has just done on the page, from its address. */
async function readNews(
  { service, request }: Call,
  maps: readonly ListedMap[],
): Promise<ListNotice | undefined> {
  const [[news, key] = []] = Object.entries(request.query as Record<string, unknown>);
  if (typeof key !== 'string' || !readId(key)) return undefined;
  if (news === 'new') return { news, key, name: '' };
  if (news === 'deleted' || news === 'ended' || news === 'left') {
    const name = await service.maps.deletedName(key);
    return name === undefined
      ? undefined
      : { news, key, name, isPublished: await service.published.isPublished(key) };
  }
  if (news !== 'open' && news !== 'damaged' && news !== 'unwritten') return undefined;
  const map = maps.find((map) => map.key === key);
  return map && { news, key, name: map.name };
}

export const listScript = async ({ reply }: Call): Promise<unknown> =>
  reply.type('text/javascript; charset=utf-8').header('cache-control', 'no-cache').send(LIST_SCRIPT);

/** Takes the name that somebody wants to go by. An empty one changes nothing. */
export async function changeName(call: Call): Promise<unknown> {
  const { service, request, reply, text } = call;
  const name = cleanPersonName(new URLSearchParams(text).get('name') ?? '');
  if (name) keepPerson(reply, { id: ensurePerson(request, reply, service.settings).id, name });
  return redirectToList(call);
}

export async function thumbnail({ service, rest, reply }: Call): Promise<unknown> {
  const picture = await service.maps.picture(rest);
  if (!picture) throw new Refusal(404, 'This map has no picture.');
  const { type = 'image/png' } = readPictureFormat(picture) ?? {};
  // The list asks under a new address after each change.
  reply.type(type).header('cache-control', 'private, max-age=31536000, immutable');
  return picture;
}

/** Leads to a page that creates a map; the address names the map's key, so that it creates one only once. */
export async function newMap(call: Call): Promise<unknown> {
  const templates = await listTemplates(call.service.settings.templateFolder);
  const template = templates.find(({ id }) => id === call.query('template'));
  const title = cleanName(call.query('title')) || template?.title || DEFAULT_NAME;
  const route = template ? `CreateFromTemplate/${template.id}` : 'Create';
  return call.reply.redirect(`/Editor/${route}/${base64urlsafe.encode(title)}?map=${randomUUID()}`, 303);
}

/** After a reload, or when people come back to this address, the map exists already and is opened. */
export async function editorOnNewMap(call: Call): Promise<unknown> {
  const key = readId(call.query('map'));
  if (key && (await call.service.maps.head(key))) return call.reply.redirect(`/UserSpace/Open/${key}`, 303);
  return editor(call);
}

async function isLost({ maps, rooms, turns }: Call['service'], key: string): Promise<boolean> {
  return (await maps.isDamaged(key)) && !(await turns.run(key, () => rooms.rescue(key)));
}

export async function openMap({ service, rest, reply }: Call): Promise<unknown> {
  const key = readId(rest);
  if (key && (await isLost(service, key))) return reply.redirect(`${LIST_ADDRESS}?damaged=${key}`, 303);
  return reply.redirect((key && (await addressToOpen(service, key))) || LIST_ADDRESS, 303);
}

/** A damaged map leads to the list, which offers its file. If the map was renamed, the address gets the new title. */
export async function editorOnMap(call: Call): Promise<unknown> {
  const { request, reply, rest } = call;
  const { maps } = call.service;
  const [id = '', , title, ...others] = rest.split('/');
  const key = readId(id);
  if (key && (await isLost(call.service, key))) return reply.redirect(`${LIST_ADDRESS}?damaged=${key}`, 303);
  const name = key && (await maps.head(key))?.name;
  const newTitle = name && base64urlsafe.encode(name);
  if (!title || !newTitle || title === newTitle || others.length > 0) return editor(call);
  return reply.redirect(request.url.replace(/[^/?]+(?=\?|$)/, newTitle), 303);
}

export async function editor(call: Call): Promise<unknown> {
  ensurePerson(call.request, call.reply, call.service.settings);
  return sendPage(call, 'editor.html');
}

/** Pages that exports are built from; with or without their extension. */
export function viewer(name: string): (call: Call) => Promise<unknown> {
  return async (call) => {
    call.reply.header('content-security-policy', POLICIES.published);
    return sendPage(call, `${name}.html`);
  };
}
