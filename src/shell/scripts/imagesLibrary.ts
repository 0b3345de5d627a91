import data from '../../model/properties/library/images.data.json';
import { toImageLibrary } from '../../model/properties/library/libraryForm.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_ImagesLibrary = toImageLibrary(data);
