import data from '../../model/properties/library/icons.data.json';
import { toIconLibrary } from '../../model/properties/library/libraryForm.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_IconsLibrary = toIconLibrary(data);
