/**
 * The icons of two other programs, and the background patterns. They are loaded after the start: they are a large part of all
 * built-in pictures, but few maps use any.
 */
import backgrounds from './backgrounds.data.json';
import iconsFM from './iconsFM.data.json';
import iconsMM from './iconsMM.data.json';
import { type IconLibrary, type ImageLibrary, toIconLibrary, toImageLibrary } from './libraryForm.ts';

export interface LaterPictures {
  ovglobal_IconsMMLibrary: IconLibrary;
  ovglobal_IconsFMLibrary: IconLibrary;
  ovglobal_BackgroundImagesLibrary: ImageLibrary;
}

export const laterPictures = (): LaterPictures => ({
  ovglobal_IconsMMLibrary: toIconLibrary(iconsMM),
  ovglobal_IconsFMLibrary: toIconLibrary(iconsFM),
  ovglobal_BackgroundImagesLibrary: toImageLibrary(backgrounds),
});
