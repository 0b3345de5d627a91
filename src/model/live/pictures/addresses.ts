/** Where pictures are loaded from, and where links lead. */
import { DOWNLOAD, type UploadFolder, uploadAddress } from '../../../foundation/browser/uploadAddress.ts';
import { Guid } from '../../../foundation/guid.ts';
import { isForOtherProgram } from '../../records/links.ts';
import type { PictureResource } from '../item.ts';
import type { MapPorts } from '../ports.ts';

/** The address of an uploaded picture of the open map. */
export function addressOfUpload(ports: MapPorts, folder: UploadFolder, id: Guid, path: string): string {
  const { isAnonymousUser } = ports.settings;
  return uploadAddress({ mapKey: ports.activeMapKey(), isAnonymousUser }, folder, id, path);
}

/** The address of a picture from the web, of a built-in one, or of an upload; none for "no picture". */
export function pictureAddress(image: PictureResource, folder: UploadFolder, path: () => string): string {
  const link = image.link.getValue();
  if (link !== '' || Guid.isEmpty(image.id)) return link;
  const { ports } = image.map;
  return ports.library.addressOf(image.id) ?? addressOfUpload(ports, folder, image.id, path());
}

export const isUpload = (image: PictureResource): boolean => image.getUrl().startsWith(DOWNLOAD);

/** What the address of an uploaded picture asks the service for. Empty for pictures that come from elsewhere. */
export const uploadQuery = (image: PictureResource): string =>
  isUpload(image) ? image.getUrl().slice(`${DOWNLOAD}?`.length) : '';

/**
 * Keeps links to the web, to files, to mail addresses and for other programs. All others get the prefix of a web address, which
 * also keeps them from running a script.
 */
export function completeAddress(link: string): string {
  // Feed readers put `feed:` before an address, or in place of its scheme.
  const address = link.replace(/^feed:(\/\/)?/i, '');
  const isComplete = /^(https?:\/\/|ftp:\/\/|file:|mailto:)/i.test(address) || isForOtherProgram(address);
  return isComplete ? address : `http://${address}`;
}
