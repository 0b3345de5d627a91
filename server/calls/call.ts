/** A request to the service, with what the functions that answer it need. */
import type { FastifyReply, FastifyRequest } from 'fastify';
import { Guid } from '../../src/foundation/guid.ts';
import { SHARING_VERSION } from '../../src/sharing/version.ts';
import { readId } from '../ids.ts';
import { type Person, personOf } from '../person.ts';
import { Refusal } from '../refusal.ts';
import type { ServiceSettings } from '../settings.ts';
import type { Rooms } from '../sharing/rooms.ts';
import type { KeyedQueue } from '../store/files.ts';
import type { MapStore } from '../store/maps.ts';
import type { PictureFiles } from '../store/pictures.ts';
import type { PublishedCopies } from '../store/publishedCopies.ts';
import type { Windows } from '../store/windows.ts';
import type { TextSuggestions } from './suggestions.ts';

export interface Service {
  settings: ServiceSettings;
  maps: MapStore;
  windows: Windows;
  pictures: PictureFiles;
  published: PublishedCopies;
  /** The folder with the pages of the running version. */
  pageFolder(): Promise<string>;
  /** Calls about one map run one after the other. */
  turns: KeyedQueue;
  rooms: Rooms;
  suggestions: TextSuggestions;
}

export class Call {
  constructor(
    readonly service: Service,
    readonly request: FastifyRequest,
    readonly reply: FastifyReply,
  ) {}

  /** A value of the query; empty when it is missing. */
  query(name: string): string {
    const value = (this.request.query as Record<string, string | string[] | undefined>)[name];
    return (Array.isArray(value) ? value[0] : value) ?? '';
  }

  /** The posted text, whatever content type it came under. */
  get text(): string {
    return typeof this.request.body === 'string' ? this.request.body : '';
  }

  /** The text of a posted map. Some networks lose it: after this status, the page tries again. */
  postedMap(): string {
    if (this.text === '') throw new Refusal(503, 'The request has lost its map on the way.');
    return this.text;
  }

  /** The part of the address that stands for the `*` of its route. */
  get rest(): string {
    return (this.request.params as { '*'?: string })['*'] ?? '';
  }

  /** The page is from before an update, so it would misread what others have changed. */
  get isOutdated(): boolean {
    return this.query('version') !== SHARING_VERSION;
  }

  /** The person who sends the request. Programs without cookies go by the name in the settings. */
  get person(): Person {
    const name = this.service.settings.person || 'me';
    return personOf(this.request) ?? { id: Guid.from(name), name };
  }

  /** The key of a stored map, from the query. */
  storedMapKey(): string {
    const key = readId(this.query('mapKey'));
    if (!key || !this.service.maps.isThere(key)) throw new Refusal(404, 'There is no such map.');
    return key;
  }
}
