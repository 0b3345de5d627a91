import { randomUUID } from 'node:crypto';
import type { FastifyReply } from 'fastify';
import { base64urlsafe } from '../src/foundation/codecs.ts';
import type { Call, Service } from './call.ts';
import { POLICIES } from './headers.ts';
import { readId } from './ids.ts';
import { listPage } from './listPage.ts';
import { addressToOpen, takeOver } from './mapCalls.ts';
import { Refusal } from './refusal.ts';
import { cleanName, DEFAULT_NAME } from './titles.ts';

const LIST = '/UserSpace/Index';

/** What a page shows depends on the map's life, so a browser asks each time, also when the user goes back to it. */
const sendPage = (reply: FastifyReply, file: string): FastifyReply =>
  reply.header('cache-control', 'no-store').sendFile(file, { cacheControl: false });

/** Whether a window has the map. One that leaves for this very page has given it back just before. */
const isHeld = ({ turns, windows }: Service, key: string): Promise<boolean> =>
  turns.take(key, () => windows.isHeld(key));

export const toList = async ({ reply }: Call): Promise<unknown> => reply.redirect(LIST, 303);

export async function list({ service, reply }: Call): Promise<unknown> {
  const maps = await service.maps.list();
  const rows = await Promise.all(
    maps.map(async (map) => ({ ...map, isHeld: await isHeld(service, map.key) })),
  );
  return reply
    .type('text/html; charset=utf-8')
    .header('content-security-policy', POLICIES.list)
    .header('cache-control', 'no-store')
    .send(listPage(rows, new Date()));
}

export async function thumbnail({ service, rest, reply }: Call): Promise<unknown> {
  const head = await service.maps.head(rest);
  if (!head?.thumb64) throw new Refusal(404, 'This map has no picture.');
  // The list asks under a new address after each change.
  reply.type('image/png').header('cache-control', 'private, max-age=31536000, immutable');
  return Buffer.from(head.thumb64, 'base64');
}

/** Leads to a page that creates a map; the address names the map's key, so that it creates one only once. */
export async function newMap(call: Call): Promise<unknown> {
  const title = cleanName(call.query('title')) || DEFAULT_NAME;
  return call.reply.redirect(`/Editor/Create/${base64urlsafe.encode(title)}?map=${randomUUID()}`, 303);
}

/** When one reloads the page or comes back to it, its map is there already. */
export async function editorOnNewMap(call: Call): Promise<unknown> {
  const key = readId(call.query('map'));
  if (key && (await call.service.maps.head(key))) return call.reply.redirect(`/UserSpace/Open/${key}`, 303);
  return editor(call);
}

/** Opens a stored map, or shows it in the list when another window has it. */
export async function openMap({ service, rest, reply }: Call): Promise<unknown> {
  const key = readId(rest);
  if (!key) return reply.redirect(LIST, 303);
  if (await isHeld(service, key)) return reply.redirect(`${LIST}#${key}`, 303);
  return reply.redirect((await addressToOpen(service, key)) ?? LIST, 303);
}

export async function openAnyway({ service, rest, reply }: Call): Promise<unknown> {
  const key = readId(rest);
  return reply.redirect((key && (await takeOver(service, key))) || LIST, 303);
}

export const editor = async ({ reply }: Call): Promise<unknown> => sendPage(reply, 'editor.html');

/**
 * The editor on a stored map. An address opens its map once; a kept or revisited one is renewed,
 * unless the map is open somewhere: then the page itself finds out whether it may take it back.
 */
export async function editorOnMap(call: Call): Promise<unknown> {
  const { service, rest, reply, request } = call;
  const [keyText = '', id = ''] = rest.split('/');
  const key = readId(keyText);
  const readOnly = /^\/editor\/read/i.test(request.url);
  if (key && !service.windows.hasTicket(key, id) && (readOnly || !(await isHeld(service, key)))) {
    const address = await addressToOpen(service, key, readOnly);
    if (address) return reply.redirect(address, 303);
  }
  return editor(call);
}

/** Pages that exports are built from; with or without their extension. */
export function viewer(name: string): (call: Call) => Promise<unknown> {
  return async ({ reply }) =>
    sendPage(reply.header('content-security-policy', POLICIES.viewer), `${name}.html`);
}
