/** What the hosting service knows the open map by, and who works on it. */
import { GuidD } from '../../foundation/guid.ts';
import { personColor } from '../../foundation/personColor.ts';
import type { MapUser } from '../../model/live/ports.ts';
import type { PageHooks } from '../../page/hooks.ts';
import { CREATION_ID } from './route.ts';

/**
 * What the service tells of the user and of a map, as JSON text that is kept with the map. The editor needs no more of it than the
 * user, and what the user may do; all else is for hosts and other programs.
 */
export interface JsonMeta {
  /** 0 when all went well. */
  readonly error?: number;
  readonly userIntId?: number;
  readonly userId?: string | null;
  readonly userInstanceId?: string | null;
  /** People are called by the part before the "@". */
  readonly eMail?: string | null;
  readonly mapKey?: string | null;
  readonly mapInstanceId?: string | null;
  /** Of the map. */
  readonly name?: string | null;
  /** The map is shared: others may be editing it. */
  readonly isShared?: boolean;
  /** The user may publish the map. */
  readonly canSocial?: boolean;
  readonly providerClientId?: string | null;
}

/** Hosts and other programs read what they have been told in the same way. A text that tells nothing gives an empty record. */
export function parseMeta(text: string | null | undefined): JsonMeta {
  try {
    const meta: unknown = JSON.parse(text ?? '');
    return typeof meta === 'object' && meta !== null ? meta : {};
  } catch {
    return {};
  }
}

/** The part of the mail address before its "@". */
export const userName = ({ eMail }: JsonMeta): string => /^([^@]+)@/.exec(eMail ?? '')?.[1] ?? 'colleague';

/** The key of a map at the service, and the id of this window's opening of it. */
export interface ServiceIds {
  mapKey: string;
  mapInstanceId: string;
}

export class MapIdentity implements ServiceIds {
  mapKey = '';
  mapInstanceId = '';
  templateId = '';
  /** The service keeps the map, which has come from a file, only so that nothing is lost: nobody has saved it yet. */
  isDraft = false;
  /** This page has made the map, and a file may take its place as long as nobody has changed it. */
  isFresh = false;
  /** What the service has told last of the user and of the map, as JSON text: see `JsonMeta`. For hosts and other programs. */
  mapMeta = '';
  /** What the user is called. When somebody else of that name is there, others see a number behind it. */
  name = '';
  /** As others see them. */
  user: MapUser = { id: GuidD.empty, name: '', color: 'gray' };

  get isStored(): boolean {
    return this.mapKey !== '' && this.mapKey !== CREATION_ID;
  }

  takeUser(meta: JsonMeta): void {
    this.name = userName(meta);
    this.user = { id: GuidD.from(meta.userId ?? ''), name: this.name, color: personColor(this.name) };
  }
}

/** Takes over what the service tells of the user. The page offers what it allows. */
export function takeMeta(identity: MapIdentity, page: Pick<PageHooks, 'onBackendEvent'>, text: string): void {
  const meta = parseMeta(text);
  identity.mapMeta = text;
  identity.takeUser(meta);
  page.onBackendEvent('canSocial', meta.canSocial ?? false);
}
