import type { UploadFolder } from '../foundation/uploadAddress.ts';

/** A picture that the hosting service keeps under a new identifier; its size is at least 16 pixels each way. */
export interface StoredPicture {
  readonly id: string;
  readonly width: number;
  readonly height: number;
}

/** The service has not taken a picture. */
export interface Refusal {
  /** Whole sentences for the user. */
  readonly reason: string;
}

/** Gives pictures to the hosting service, which answers in every case. */
export interface PictureUploads {
  /** The service fetches the picture itself. */
  postUrl(folder: UploadFolder, address: string): Promise<StoredPicture | Refusal>;
  postBlob(folder: UploadFolder, base64: string): Promise<StoredPicture | Refusal>;
}
