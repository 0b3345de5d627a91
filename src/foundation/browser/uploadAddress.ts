/** Where the hosting service keeps the pictures that users uploaded, by what they are used for. */
export type UploadFolder = 'images' | 'icons' | 'background' | 'foreground';

interface UploadOwner {
  readonly mapKey: string;
  readonly isAnonymousUser: boolean;
}

export const DOWNLOAD = '/Editor/DownloadImage';

/** Names come from stored maps: one with "&" in it must not add a parameter. Plain names stay as they are. */
const insert = (text: string) => text.replace(/[\p{Cc}&#%+"<>]/gu, encodeURIComponent);

/** The address of an uploaded picture. Stored notes are searched for its words, so their order and spelling stay. */
export function uploadAddress(owner: UploadOwner, folder: UploadFolder, id: string, path: string): string {
  const query = [
    `mapKey=${insert(owner.mapKey)}`,
    `imageid=${id}`,
    `path=resources\\${folder}\\${insert(path)}`,
    `anonymous=${owner.isAnonymousUser}`,
  ];
  return `${DOWNLOAD}?${query.join('&')}`;
}
