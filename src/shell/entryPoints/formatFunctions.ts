/** The look of the selected items and of the map. The files imported whole name their functions like the entry points. */
import type { Guid } from '../../foundation/guid.ts';
import * as icons from '../../model/live/commands/icons.ts';
import * as mapPictures from '../../model/live/commands/mapPictures.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import * as clearing from '../../model/live/formats/clearFormats.ts';
import * as formats from '../../model/live/formats/formats.ts';
import * as mapFormats from '../../model/live/formats/mapFormats.ts';
import { changeMapStyle } from '../../model/live/formats/mapStyle.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { ImageResource } from '../../model/live/pictures/resources.ts';
import { imageType } from '../../model/properties/pictureTypes.ts';

const { fontCommands, ...looks } = formats;
const { changeBgImage, changeFgImage } = mapPictures;

/** Shows a picture that the page has uploaded; `ending` is the extension of its file. */
const fromUpload =
  (show: (map: MindMap, image: ImageResource) => void) =>
  (map: MindMap, id: Guid, ending = '') =>
    show(map, map.ports.library.imageFromId(id, imageType(ending), map));

/** The built-in backgrounds load only when a map needs them, so the first choice may have to wait for them. */
function chooseBackground(map: MindMap, id: Guid): void {
  const { library } = map.ports;
  if (library.isComplete) changeBgImage(map, id);
  else
    library
      .complete()
      .then(() => changeBgImage(map, id))
      .catch(console.error);
}

export const formatFunctions = {
  ...looks,
  ...fontCommands,
  ...clearing,
  ...icons,
  ...mapFormats,
  ...mapPictures,
  changeMapStyle,
  changeTopicImage,
  changeImageFromUpload: fromUpload(changeTopicImage),
  changeBgImage: chooseBackground,
  changeBgImageFromUpload: fromUpload(changeBgImage),
  changeFgImageFromUpload: fromUpload(changeFgImage),
};
