import { styleLibrary } from '../../model/properties/styles/builtInStyles.ts';
import { orvella } from '../hostPage.ts';

orvella().ovglobal_StyleLibrary = styleLibrary();
