// The life of a stored map. The numbers under `error` are those that the editor acts on.

import { randomUUID } from 'node:crypto';
import { base64urlsafe } from '../src/foundation/codecs.ts';
import type { Call, Service } from './call.ts';
import { readId } from './ids.ts';
import { metaFor } from './person.ts';
import { parseObject, readMapText } from './store/mapText.ts';
import { readTemplate } from './store/templates.ts';
import { DEFAULT_NAME, readPageAddress } from './titles.ts';

/** The page goes back to the list of maps. */
const NOT_THERE = { error: 2 };
/** The map is open in another window, or was opened by force. */
const HELD_ELSEWHERE = { error: 3 };
const DONE = { error: 0 };

export async function load(call: Call): Promise<unknown> {
  const { service } = call;
  const key = readId(call.query('mapKey'));
  const head = key && (await service.maps.head(key));
  if (!key || !head) return NOT_THERE;
  const id = call.query('mapInstanceId');
  return service.turns.take(key, async () => {
    if (!(await service.windows.open(key, id))) return HELD_ELSEWHERE;
    const record = await service.maps.read(key);
    if (!record) return NOT_THERE;
    const meta = metaFor(service.settings.person, key, id, head.name);
    const extras = JSON.stringify({ error: 0, _import_: 0, _metadata_: JSON.stringify(meta) });
    call.reply.type('application/json; charset=utf-8');
    // Both are JSON objects with members; joining their texts spares reading a large map.
    return `${extras.slice(0, -1)},${record.slice(1)}`;
  });
}

export async function firstSave(call: Call): Promise<unknown> {
  const { maps, windows, settings } = call.service;
  const page = readPageAddress(call.request.headers.referer);
  const map = readMapText(call.text, (name) =>
    name === '' || name === DEFAULT_NAME ? (page.title ?? DEFAULT_NAME) : name,
  );
  const key = await maps.create(map, page.key);
  const id = randomUUID();
  await windows.hold(key, id);
  if (call.query('close') === 'true') await windows.close(key, id);
  return metaFor(settings.person, key, id, map.name);
}

export async function save(call: Call): Promise<unknown> {
  const { maps, windows, turns } = call.service;
  const key = await call.storedMap();
  const id = call.query('mapInstanceId');
  return turns.take(key, async () => {
    if (!(await windows.isHolder(key, id))) return HELD_ELSEWHERE;
    const before = await maps.head(key);
    await maps.replace(
      key,
      readMapText(call.text, (name) => name || before?.name || DEFAULT_NAME),
    );
    if (call.query('close') === 'true') await windows.close(key, id);
    else await windows.hold(key, id);
    return DONE;
  });
}

export async function discard(call: Call): Promise<unknown> {
  const { windows, turns } = call.service;
  const key = readId(call.query('mapKey'));
  if (key) await turns.take(key, () => windows.close(key, call.query('mapInstanceId')));
  return DONE;
}

export async function forceOpen(call: Call): Promise<unknown> {
  const key = readId(call.query('mapKey'));
  const address = key && (await takeOver(call.service, key, call.query('readOnly') === 'true'));
  return { result: address || '/UserSpace/Index' };
}

/** Takes the map from whichever window has it, and answers the address that opens it. */
export async function takeOver(service: Service, key: string, readOnly = false): Promise<string | undefined> {
  const opening = await newOpening(service, key, readOnly);
  if (opening && !readOnly) await service.turns.take(key, () => service.windows.hold(key, opening.id));
  return opening?.address;
}

/** The page address that opens a stored map, good for one opening. */
export async function addressToOpen(
  service: Service,
  key: string,
  readOnly = false,
): Promise<string | undefined> {
  return (await newOpening(service, key, readOnly))?.address;
}

/** The id of a window that is about to open a stored map, and the page address that holds it. */
async function newOpening({ maps, windows }: Service, key: string, readOnly: boolean) {
  const head = await maps.head(key);
  if (!head) return undefined;
  const id = windows.ticket(key, readOnly);
  const title = base64urlsafe.encode(head.name);
  return { id, address: `/Editor/${readOnly ? 'Read' : 'Edit'}/${key}/${id}/${title}` };
}

export async function isAlive(call: Call): Promise<unknown> {
  const { windows, turns } = call.service;
  const form = new URLSearchParams(call.text);
  const key = readId(form.get('mapKey') ?? '');
  const id = form.get('mapInstanceId') ?? '';
  if (key) {
    await turns.take(key, async () => {
      if (await windows.isHolder(key, id)) await windows.hold(key, id);
    });
  }
  return DONE;
}

/** A starting map. It is a new map each time, and takes its name from the page's title when it is saved. */
export async function getTemplate(call: Call): Promise<unknown> {
  const text = await readTemplate(call.service.settings.templateFolder, call.query('templateId'));
  if (!text) return NOT_THERE;
  return { ...parseObject(text), error: 0, guid: randomUUID(), name: DEFAULT_NAME };
}

export const mapCreated = async (): Promise<unknown> => DONE;
