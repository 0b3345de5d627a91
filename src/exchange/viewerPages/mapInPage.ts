/** The map that an exported page carries, as the page itself opens it, and "Open" in the editor. */
import { base64 } from '../../foundation/codecs.ts';
import { type DMapDocument, mapSchema } from '../../model/records/mapDocument.ts';
import { fromXmlText } from '../../model/records/schema.ts';
import { checkAmount } from '../amounts.ts';

/** Takes Base64 of the map in XML; fails when it holds none. */
export function readCarriedMap(payload = ''): DMapDocument {
  const record = fromXmlText(mapSchema, base64.decode(payload) ?? '');
  if (!record) throw new Error('The page brings no map along');
  return record;
}

/** Takes the text of the page. */
export function mapInPage(page: string): DMapDocument {
  const record = readCarriedMap(/\btessaly_global_64 = '([^']*)'/.exec(page)?.[1]);
  checkAmount(record.topics);
  return record;
}
