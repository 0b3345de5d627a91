import { Guid } from '../../foundation/guid.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import type { CustomPropertyRecord } from './smallRecords.ts';

/** A custom property as the page gets it. */
export interface SimpleCP {
  guid: string;
  name: string;
  /** The value's text; absent when what is stored cannot be read. */
  data: string | undefined;
  type: number;
}

export const SimpleCP = {
  from({ guid = Guid.empty, name = '', data = '', type = 0 }: CustomPropertyRecord): SimpleCP {
    return { guid, name, data: data && base64.decode(data), type };
  },
};
