/** Reads the map in an exported page, for the page itself and for "Open" in the editor. */
import { base64 } from '../../foundation/texts/codecs.ts';
import { type MapRecord, mapSchema } from '../../model/records/mapDocument.ts';
import { fromXmlText } from '../../model/records/schema.ts';
import { checkAmount } from '../amounts.ts';

/** Takes the map as XML in Base64. Throws when there is none. */
export function readEmbeddedMap(payload = ''): MapRecord {
  const record = fromXmlText(mapSchema, base64.decode(payload) ?? '');
  if (!record) throw new Error('The page brings no map along');
  return record;
}

/** Takes the HTML of the page. */
export function mapInPage(page: string): MapRecord {
  const record = readEmbeddedMap(/\btessaly_global_64 = '([^']*)'/.exec(page)?.[1]);
  checkAmount(record.topics);
  return record;
}
