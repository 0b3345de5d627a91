import { createHash } from 'node:crypto';

/** What the editor learns of the user and of an opened map; `JSON` text of it travels as `_metadata_`. */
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
  const userId = idOfPerson(person);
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

/** The same name always gives the same identifier, so it needs no keeping. */
function idOfPerson(person: string): string {
  const hex = createHash('sha256').update(person).digest('hex');
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `5${hex.slice(13, 16)}`,
    `a${hex.slice(17, 20)}`,
    hex.slice(20, 32),
  ].join('-');
}
