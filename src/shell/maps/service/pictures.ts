/*
 * Stores pictures with the service, given either by their address or as Base64 data. Both ways
 * share `store`, which makes the id and the path, lets the given function send them, and turns the
 * reply into the stored picture or the reason for a refusal.
 */
import type { UploadFolder } from '../../../foundation/browser/uploadAddress.ts';
import { Guid } from '../../../foundation/guid.ts';
import type { Settings } from '../../../foundation/settings.ts';
import type { PictureUploads, StoredPicture, UploadRefusal } from '../../../importExport/pictureUploads.ts';
import type { ServiceIds } from '../identity.ts';
import { NO_ANSWER } from './answers.ts';
import type { Reply, ServiceClient } from './client.ts';

/** Timeout of an upload in milliseconds. A progress message covers the page meanwhile. */
const TIMEOUT = 120_000;
const SMALLEST = 16;

/**
 * Missing, unreadable or tiny sizes become 16: `undefined` gives NaN, then 0, then 16, while "40"
 * gives 40.
 */
const sizeOf = (value: unknown) => Math.max(SMALLEST, Number(value) || 0);

export function pictureUploads(
  service: ServiceClient,
  identity: ServiceIds,
  settings: Pick<Settings, 'isAnonymousUser'>,
): PictureUploads {
  /** Uploads a picture under a new id, by which the map finds it from then on. */
  async function store(
    folder: UploadFolder,
    send: (query: { mapKey: string; anonymous: boolean; path: string }) => Promise<Reply>,
  ): Promise<StoredPicture | UploadRefusal> {
    const id = Guid.create();
    const reply = await send({
      mapKey: identity.mapKey,
      anonymous: settings.isAnonymousUser,
      path: `resources\\${folder}\\${id}`,
    });
    // A reply without any error number also counts as `done`, so an explicit 0 is required before
    // the id is handed out.
    if (reply.kind === 'done' && reply.record.error === 0) {
      return { id, width: sizeOf(reply.record.width), height: sizeOf(reply.record.height) };
    }
    // Only `failed` replies carry a reason. Error numbers, a logout and a `done` without the 0 all
    // end in the general text.
    return { reason: (reply.kind === 'failed' && reply.reason) || NO_ANSWER };
  }
  return {
    postUrl: (folder, imageUrl) =>
      store(folder, (query) =>
        service.call('uploadImageWithUrl', { ...query, imageUrl }, undefined, TIMEOUT),
      ),
    postBlob: (folder, image64) =>
      store(folder, (query) =>
        service.call('uploadImageWithData', query, JSON.stringify({ image64 }), TIMEOUT),
      ),
  };
}
