import data from '../../model/properties/library/iconsMM.data.json';
import { toIconLibrary } from '../../model/properties/library/libraryForm.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_IconsMMLibrary = toIconLibrary(data);
