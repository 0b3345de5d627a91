/** The look of the selected items and of the map. The comments of the commands stand where they are defined. */
import type { Guid } from '../../foundation/guid.ts';
import { addIcon, removeAllIcons, removeOneIcon } from '../../model/live/commands/icons.ts';
import {
  changeBgImage,
  changeBgImageTransparency,
  changeFgImage,
  changeFgImageTransparency,
  previewBgImageTransparency,
  previewFgImageTransparency,
  startBgImageTransparency,
  startFgImageTransparency,
} from '../../model/live/commands/mapPictures.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import { clearSelectedFormats, clearTextFormating } from '../../model/live/formats/clearFormats.ts';
import {
  changeBoundaryShape,
  changeFillColor,
  changeFontColor,
  changeIconPosition,
  changeImagePosition,
  changeLineColor,
  changeLinePattern,
  changeLineWidth,
  changeRelationshipRef1PointShape,
  changeRelationshipRef2PointShape,
  changeRelationshipShape,
  changeTieShape,
  changeTieWidth,
  changeTopicShape,
  fontCommands,
} from '../../model/live/formats/formats.ts';
import {
  changeBgColor,
  changeBgImagePlacement,
  changeBgIsTransformable,
  changeFgImageTransform,
  changeFgIsTransformable,
  changeHasRainbowStyle,
} from '../../model/live/formats/mapFormats.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { ImageResource } from '../../model/live/pictures/resources.ts';
import { imageType } from '../../model/properties/pictureTypes.ts';
import type { Commands } from './commandTypes.ts';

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

export const formattingCommands = {
  changeTopicShape,
  changeBoundaryShape,
  changeRelationshipShape,
  changeRelationshipRef1PointShape,
  changeRelationshipRef2PointShape,
  changeImagePosition,
  changeIconPosition,
  changeLineColor,
  changeLineWidth,
  changeLinePattern,
  changeFillColor,
  changeTieWidth,
  changeTieShape,
  ...fontCommands,
  changeFontColor,
  clearTextFormating,
  clearSelectedFormats,

  changeTopicImage,
  changeImageFromUpload: fromUpload(changeTopicImage),
  addIcon,
  removeOneIcon,
  removeAllIcons,

  changeHasRainbowStyle,
  changeBgColor,
  changeBgImage: chooseBackground,
  changeBgImageFromUpload: fromUpload(changeBgImage),
  changeBgImagePlacement,
  changeBgIsTransformable,
  startBgImageTransparency,
  previewBgImageTransparency,
  changeBgImageTransparency,
  changeFgImage: (map, id) => changeFgImage(map, id),
  changeFgImageFromUpload: fromUpload(changeFgImage),
  changeFgImageTransform,
  changeFgIsTransformable,
  startFgImageTransparency,
  previewFgImageTransparency,
  changeFgImageTransparency,
} satisfies Partial<Commands>;
