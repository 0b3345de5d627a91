import { Guid } from '../../foundation/guid.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import type { CustomPropertyRecord } from './smallRecords.ts';

/** A custom property as the page gets it. */
export interface CustomPropertySummary {
  guid: string;
  name: string;
  /** The value's text; absent when what is stored cannot be read. */
  data: string | undefined;
  type: number;
}

export const CustomPropertySummary = {
  from({ guid = Guid.empty, name = '', data = '', type = 0 }: CustomPropertyRecord): CustomPropertySummary {
    return { guid, name, data: data && base64.decode(data), type };
  },
};
