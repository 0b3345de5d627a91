import { createProfile } from '../../foundation/settings.ts';
import { orvella } from '../hostPage.ts';

Object.assign(orvella(), createProfile('android'));
