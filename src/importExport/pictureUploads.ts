import type { UploadFolder } from '../foundation/browser/uploadAddress.ts';

/** A picture that the hosting service has stored under a new id. Width and height are at least 16 pixels. */
export interface StoredPicture {
  readonly id: string;
  readonly width: number;
  readonly height: number;
}

/** The picture was not stored. */
export interface UploadRefusal {
  /** Whole sentences for the user. */
  readonly reason: string;
}

/** Uploads pictures to the hosting service. Failures are returned as an `UploadRefusal`. */
export interface PictureUploads {
  /** The service fetches the picture itself. */
  postUrl(folder: UploadFolder, address: string): Promise<StoredPicture | UploadRefusal>;
  postBlob(folder: UploadFolder, base64: string): Promise<StoredPicture | UploadRefusal>;
}
