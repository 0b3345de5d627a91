/** Maps that are kept as files on the user's own machine. */
import { fromJson, RecordError, toXmlText } from '../../src/model/records/schema.ts';
import { mapStyleSchema } from '../../src/model/records/styleRecords.ts';
import { Refusal } from '../refusal.ts';
import { parseObject, readMapText } from '../store/mapText.ts';
import { cleanName } from '../titles.ts';
import type { Call } from './call.ts';
import { packMap, unpackMap } from './mapFile.ts';

export async function saveAsFile(call: Call): Promise<unknown> {
  const file = await packMap(readMapText(call.text).record, call.service.pictures);
  return { base64: Buffer.from(file).toString('base64') };
}

export async function openFile(call: Call): Promise<unknown> {
  const { base64, name } = parseObject(call.text);
  if (typeof base64 !== 'string') throw new Refusal(400, 'The request holds no file.');
  const title = typeof name === 'string' ? cleanName(name) : '';
  call.reply.type('application/json; charset=utf-8');
  return unpackMap(Buffer.from(base64, 'base64'), title, call.service.pictures);
}

/** There is nothing to discard, as the map was never stored here. */
export const forgetFile = async (): Promise<unknown> => ({ error: 0 });

/** A map's look, as the XML file that other programs read. */
export async function convertStyle(call: Call): Promise<unknown> {
  const style = parseObject(call.text);
  call.reply.type('text/xml; charset=utf-8');
  try {
    return toXmlText(mapStyleSchema, fromJson(mapStyleSchema, style));
  } catch (error) {
    if (error instanceof RecordError) throw new Refusal(400, `This is no map style: ${error.message}`);
    throw error;
  }
}
