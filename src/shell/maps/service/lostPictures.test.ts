/*
 * Checks that a picture which belongs to the browser's built-in sets is not fetched and uploaded
 * again, even if the service calls it lacking.
 */
import { expect, test, vi } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { GlobalLibrary } from '../../../model/live/pictures/pictureLibrary.ts';
import { openMap } from '../../../model/live/storage/loadMap.ts';
import { fakePorts } from '../../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../../model/live/testing/outline.ts';
import { pictureLibraries } from '../../../model/properties/library/libraries.ts';
import { ServiceClient } from './client.ts';
import { reuploadLostPictures } from './lostPictures.ts';

// The library starts without the backgrounds, and its loader supplies them later. The service
// names the background as lacking, whereupon `reuploadLostPictures` waits for the complete
// library, finds the id there and skips it. The client has its own fetch function, so the spy on
// the global one sees only attempts to get the picture itself.
test('a built-in background is not looked for among the uploads, also while its set is still being loaded', async () => {
  const { ports } = fakePorts();
  const { ovglobal_BackgroundImagesLibrary: backgrounds, ...others } = pictureLibraries();
  const library = new GlobalLibrary(others, ports.settings, async () => pictureLibraries());
  const guid = Guid.from(backgrounds.images[0]?.guid ?? '');
  const map = openMap({ ...ports, library }, mapOf('C', { backgroundImage: { guid } }));
  const service = new ServiceClient(async () => Response.json({ lacking: guid }));
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(null, { status: 404 }));
  await reuploadLostPictures(map, service);
  expect(fetch).not.toHaveBeenCalled();
});
