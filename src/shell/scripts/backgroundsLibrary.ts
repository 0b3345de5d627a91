import data from '../../model/properties/library/backgrounds.data.json';
import { toImageLibrary } from '../../model/properties/library/libraryForm.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_BackgroundImagesLibrary = toImageLibrary(data);
