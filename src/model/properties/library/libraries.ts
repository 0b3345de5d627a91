/** The five built-in picture libraries, under the names by which the page hands them to the core. */
import icons from './icons.data.json';
import images from './images.data.json';
import { type LaterPictures, laterPictures } from './laterPictures.ts';
import { type IconLibrary, type ImageLibrary, toIconLibrary, toImageLibrary } from './libraryForm.ts';

export interface PictureLibraries extends LaterPictures {
  ovglobal_IconsLibrary: IconLibrary;
  ovglobal_ImagesLibrary: ImageLibrary;
}

export const pictureLibraries = (): PictureLibraries => ({
  ovglobal_IconsLibrary: toIconLibrary(icons),
  ...laterPictures(),
  ovglobal_ImagesLibrary: toImageLibrary(images),
});
