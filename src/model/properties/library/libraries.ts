/** The five built-in picture libraries, under the names by which the page hands them to the core. */
import backgrounds from './backgrounds.data.json';
import icons from './icons.data.json';
import iconsFM from './iconsFM.data.json';
import iconsMM from './iconsMM.data.json';
import images from './images.data.json';
import { type IconLibrary, type ImageLibrary, toIconLibrary, toImageLibrary } from './libraryForm.ts';

export interface PictureLibraries {
  ovglobal_IconsLibrary: IconLibrary;
  ovglobal_IconsMMLibrary: IconLibrary;
  ovglobal_IconsFMLibrary: IconLibrary;
  ovglobal_ImagesLibrary: ImageLibrary;
  ovglobal_BackgroundImagesLibrary: ImageLibrary;
}

export const pictureLibraries = (): PictureLibraries => ({
  ovglobal_IconsLibrary: toIconLibrary(icons),
  ovglobal_IconsMMLibrary: toIconLibrary(iconsMM),
  ovglobal_IconsFMLibrary: toIconLibrary(iconsFM),
  ovglobal_ImagesLibrary: toImageLibrary(images),
  ovglobal_BackgroundImagesLibrary: toImageLibrary(backgrounds),
});
