/** Where pictures are loaded from, and where links lead. */
import { GuidD } from '../../../foundation/guid.ts';
import type { IImage } from '../item.ts';
import type { MapPorts } from '../ports.ts';

/** Where the hosting service keeps the pictures that users uploaded, by what they are used for. */
export type UploadFolder = 'images' | 'icons' | 'background' | 'foreground';

const DOWNLOAD = '/Editor/DownloadImage';

/** Names come from stored maps: one with "&" in it must not add a parameter. Plain names stay as they are. */
const insert = (text: string) => text.replace(/[\p{Cc}&#%+"<>]/gu, encodeURIComponent);

interface AddressPorts extends Pick<MapPorts, 'activeMapKey'> {
  readonly settings: Pick<MapPorts['settings'], 'isAnonymousUser'>;
}

/** The address of an uploaded picture. Stored notes are searched for its words, so their order and spelling stay. */
export function uploadAddress(ports: AddressPorts, folder: UploadFolder, id: GuidD, path: string): string {
  const query = [
    `mapKey=${insert(ports.activeMapKey())}`,
    `imageid=${id}`,
    `path=resources\\${folder}\\${insert(path)}`,
    `anonymous=${ports.settings.isAnonymousUser}`,
  ];
  return `${DOWNLOAD}?${query.join('&')}`;
}

/** The address of a picture from the web, of a built-in one, or of an upload; none for "no picture". */
export function pictureAddress(image: IImage, folder: UploadFolder, path: () => string): string {
  const link = image.link.getValue();
  if (link !== '' || GuidD.isEmpty(image.guID)) return link;
  const { ports } = image.map;
  return ports.library.addressOf(image.guID) ?? uploadAddress(ports, folder, image.guID, path());
}

export const isDownloadImage = (image: IImage): boolean => image.getUrlForResource().startsWith(DOWNLOAD);

/** Web and mail links pass. The prefix also takes the edge off addresses that would run a script. */
export function fixUrlPrefix(link: string): string {
  return /^(https?:\/\/|ftp:\/\/|file:\/\/|mailto:)/i.test(link) ? link : `http://${link}`;
}
