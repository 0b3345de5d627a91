import data from '../../model/properties/library/iconsFM.data.json';
import { toIconLibrary } from '../../model/properties/library/libraryForm.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_IconsFMLibrary = toIconLibrary(data);
