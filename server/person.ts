/** Each browser has a person with a name, kept in a cookie. There are no accounts: names only tell people apart. */
import type { FastifyReply, FastifyRequest } from 'fastify';
import { Guid } from '../src/foundation/guid.ts';
import type { JsonMeta } from '../src/shell/maps/identity.ts';
import { readId } from './ids.ts';
import type { ServiceSettings } from './settings.ts';
import { cleanName } from './titles.ts';

export interface Person {
  readonly id: Guid;
  readonly name: string;
}

const COOKIE = 'person';
const TEN_YEARS = 10 * 365 * 86_400;
const MAX_NAME_LENGTH = 40;

/** What people are called until they say otherwise. */
const NAMES = [
  'Badger',
  'Beaver',
  'Bison',
  'Crane',
  'Curlew',
  'Dolphin',
  'Falcon',
  'Finch',
  'Fox',
  'Gecko',
  'Hare',
  'Hedgehog',
  'Heron',
  'Ibex',
  'Kestrel',
  'Kingfisher',
  'Koala',
  'Lark',
  'Lynx',
  'Magpie',
  'Marmot',
  'Marten',
  'Moose',
  'Otter',
  'Owl',
  'Panda',
  'Penguin',
  'Plover',
  'Puffin',
  'Raven',
  'Robin',
  'Salmon',
  'Seal',
  'Sparrow',
  'Squirrel',
  'Stork',
  'Swallow',
  'Tapir',
  'Toucan',
  'Wren',
];

/** Undefined without a cookie that can be read. */
export function personOf({ headers }: FastifyRequest): Person | undefined {
  const [, id = '', name = ''] = /(?:^|; *)person=([0-9a-f-]+)\.([^;]*)/.exec(headers.cookie ?? '') ?? [];
  const known = readId(id);
  return known && { id: known, name: nameFrom(name) };
}

function nameFrom(text: string): string {
  try {
    return cleanPersonName(decodeURIComponent(text));
  } catch {
    return '';
  }
}

export const cleanPersonName = (name: string): string => cleanName(name, MAX_NAME_LENGTH);

/** Stores the person in a cookie, which the editor's pages read, too. */
export function keepPerson(reply: FastifyReply, { id, name }: Person): void {
  const value = `${id}.${encodeURIComponent(name)}`;
  reply.header('set-cookie', `${COOKIE}=${value}; Path=/; Max-Age=${TEN_YEARS}; SameSite=Lax`);
}

/** The person of a browser that asks for a page; a new browser gets one. */
export function ensurePerson(
  request: FastifyRequest,
  reply: FastifyReply,
  { person }: ServiceSettings,
): Person {
  const known = personOf(request);
  if (known?.name) return known;
  const name = person || (NAMES[Math.floor(Math.random() * NAMES.length)] ?? '');
  const met = { id: known?.id ?? Guid.create(), name };
  keepPerson(reply, met);
  return met;
}

/** What a page is told about the person and the map. It is sent as JSON text in `_metadata_`. */
export function metaFor(
  person: Person,
  mapKey: string,
  mapInstanceId: string,
  name: string,
): Required<JsonMeta> {
  return {
    error: 0,
    userIntId: 1,
    userId: person.id,
    userInstanceId: person.id,
    eMail: `${person.name.replaceAll('@', ' ')}@localhost`,
    mapKey,
    mapInstanceId,
    name,
    isShared: true,
    canSocial: true,
    providerClientId: null,
  };
}
