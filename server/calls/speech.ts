import { Refusal } from '../refusal.ts';
import type { Call } from './call.ts';

const LANGUAGE = 'en-gb';
const FORMAT = '16khz_8bit_stereo';
const TIMEOUT = 30_000;
/** The editor sends about 1,000 characters at a time. */
export const MAX_SPEECH_BYTES = 16_384;

const isSetUp = ({ service: { settings } }: Call) => settings.speechUrl !== '' && settings.speechKey !== '';

export const canSpeak = async (call: Call): Promise<unknown> => ({ canSpeak: isSetUp(call) });

/** Lets the outside service speak a text. The key for it is never sent to a page, not even with an error. */
export async function speak(call: Call): Promise<unknown> {
  if (!isSetUp(call)) throw new Refusal(404, 'This service has no voice.');
  const { speechUrl, speechKey } = call.service.settings;
  const query = Object.entries({ key: speechKey, src: call.text, hl: LANGUAGE, f: FORMAT });
  const address = `${speechUrl}?${query.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}`;
  const answer = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT) }).catch(() => undefined);
  const type = answer?.headers.get('content-type') ?? '';
  // That service sends errors as text, with a status of success.
  if (!answer?.ok || !type.startsWith('audio/')) throw new Refusal(502, 'The speech service does not speak.');
  call.reply.type(type).header('cache-control', 'no-store');
  return Buffer.from(await answer.arrayBuffer());
}
