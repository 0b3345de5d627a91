import { styleLibrary } from '../../model/properties/styles/library.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_StyleLibrary = styleLibrary();
