import { GuidD } from '../src/foundation/guid.ts';

/** What the editor learns of the user and of an opened map; it travels as JSON text in `_metadata_`. */
export interface MapMeta {
  error: number;
  userIntId: number;
  userId: string;
  userInstanceId: string;
  /** The editor shows the part before the "@". */
  eMail: string;
  mapKey: string;
  mapInstanceId: string;
  name: string;
  isShared: boolean;
  canSocial: boolean;
  providerClientId: string | null;
}

export function metaFor(person: string, mapKey: string, mapInstanceId: string, name: string): MapMeta {
  // The same name always gives the same identifier, so it needs no keeping.
  const userId = GuidD.from(person);
  return {
    error: 0,
    userIntId: 1,
    userId,
    userInstanceId: userId,
    eMail: `${person.replaceAll('@', ' ')}@localhost`,
    mapKey,
    mapInstanceId,
    name,
    isShared: false,
    canSocial: false,
    providerClientId: null,
  };
}
