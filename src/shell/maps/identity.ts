/** The ids of the open map at the hosting service, and its user. */
import { personColor } from '../../foundation/colors/personColor.ts';
import { Guid } from '../../foundation/guid.ts';
import type { MapUser } from '../../model/live/ports.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import { CREATION_ID } from './route.ts';

/**
 * The service's data on the user and on a map, which it sends as JSON text. The editor reads only who the user is and what the
 * user may do.
 */
export interface JsonMeta {
  /** 0 when all went well. */
  readonly error?: number;
  readonly userIntId?: number;
  readonly userId?: string | null;
  readonly userInstanceId?: string | null;
  /** The user's name is the part before the "@". */
  readonly eMail?: string | null;
  readonly mapKey?: string | null;
  readonly mapInstanceId?: string | null;
  /** The name of the map. */
  readonly name?: string | null;
  /** The map is shared: others may be editing it. */
  readonly isShared?: boolean;
  /** The user may publish the map. */
  readonly canSocial?: boolean;
  readonly providerClientId?: string | null;
}

/** Returns an empty object for a text that is no JSON object. */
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
  /** The map was opened from a file and is stored so that nothing gets lost, but the user has not saved it yet. */
  isDraft = false;
  /**
   * This page has just created the map, and no other page has changed it. Unless this one does, the service may delete it when a file is
   * opened in its place.
   */
  isFresh = false;
  /** The user has chosen the map's name when creating a new map. A file that is opened in its place takes the name over. */
  passesNameOn = false;
  /** What the service has told last of the user and of the map, as JSON text: see `JsonMeta`. */
  mapMeta = '';
  userName = '';
  /** The user as others see them: with a number behind the name when another user has the same one. */
  user: MapUser = { id: Guid.empty, name: '', color: 'gray' };

  get isStored(): boolean {
    return this.mapKey !== '' && this.mapKey !== CREATION_ID;
  }

  takeUser(meta: JsonMeta): void {
    this.userName = userName(meta);
    this.user = { id: Guid.from(meta.userId ?? ''), name: this.userName, color: personColor(this.userName) };
  }
}

/** Takes over the service's text on user and map (see `JsonMeta`), and tells the page whether the user may publish the map. */
export function takeMeta(identity: MapIdentity, page: Pick<UiHooks, 'onBackendEvent'>, text: string): void {
  const meta = parseMeta(text);
  identity.mapMeta = text;
  identity.takeUser(meta);
  page.onBackendEvent('canSocial', meta.canSocial ?? false);
}
