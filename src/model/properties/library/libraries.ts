/** The five built-in picture libraries, under the names by which the page hands them to the core. */
import backgrounds from './backgrounds.data.json';
import { type ForeignIcons, foreignIcons } from './foreignIcons.ts';
import icons from './icons.data.json';
import images from './images.data.json';
import { type IconLibrary, type ImageLibrary, toIconLibrary, toImageLibrary } from './libraryForm.ts';

export interface PictureLibraries extends ForeignIcons {
  ovglobal_IconsLibrary: IconLibrary;
  ovglobal_ImagesLibrary: ImageLibrary;
  ovglobal_BackgroundImagesLibrary: ImageLibrary;
}

export const pictureLibraries = (): PictureLibraries => ({
  ovglobal_IconsLibrary: toIconLibrary(icons),
  ...foreignIcons(),
  ovglobal_ImagesLibrary: toImageLibrary(images),
  ovglobal_BackgroundImagesLibrary: toImageLibrary(backgrounds),
});
