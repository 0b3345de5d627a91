/** The icons of two other programs: a large part of all built-in pictures, of which few maps have any. */
import iconsFM from './iconsFM.data.json';
import iconsMM from './iconsMM.data.json';
import { type IconLibrary, toIconLibrary } from './libraryForm.ts';

export interface ForeignIcons {
  ovglobal_IconsMMLibrary: IconLibrary;
  ovglobal_IconsFMLibrary: IconLibrary;
}

export const foreignIcons = (): ForeignIcons => ({
  ovglobal_IconsMMLibrary: toIconLibrary(iconsMM),
  ovglobal_IconsFMLibrary: toIconLibrary(iconsFM),
});
