/**
 * The way into a room for pages that get no WebSocket: each request carries all that they have to say, and the response all that
 * the room has for them.
 */
import { fromBase64, toBase64 } from 'lib0/buffer';
import { RoomError } from '../../src/shell/maps/service/errorNumbers.ts';
import type { Call } from '../calls/call.ts';
import { readId } from '../ids.ts';
import { Refusal } from '../refusal.ts';
import type { RoomMember } from './room.ts';

const GONE = { error: RoomError.gone };
const REFUSED = { error: RoomError.refused };

const NO_MESSAGES = new Refusal(400, 'These are no messages.');

/** Pages send one or two. Millions of empty ones would fill the memory, and end the service. */
const MAX_MESSAGES = 1000;

function readMessages(text: string): Uint8Array[] {
  const messages = text.split(' ', MAX_MESSAGES + 1);
  // Some networks lose the body of a request. The page sends it again, while an empty message would count as a broken page.
  if (text === '' || messages.length > MAX_MESSAGES) throw NO_MESSAGES;
  try {
    return messages.map(fromBase64);
  } catch {
    throw NO_MESSAGES;
  }
}

export async function exchange(call: Call): Promise<unknown> {
  const { rooms, turns } = call.service;
  const key = readId(call.query('mapKey'));
  const said = readMessages(call.text);
  if (!key || call.isOutdated) return GONE;
  const messages: string[] = [];
  let isRefused = false;
  const member: RoomMember = {
    page: call.query('page'),
    readOnly: false,
    send: (message) => messages.push(toBase64(message)),
    expel: () => {
      isRefused = true;
    },
    dismiss() {},
  };
  const room = await turns.run(key, () => rooms.letIn(key, call.query('room'), member));
  if (!room) return GONE;
  for (const message of said) await room.hear(member, message);
  rooms.leave(key, room, member, true);
  room.noteCall(member.page);
  if (isRefused) return REFUSED;
  // The room has ended meanwhile, and may not have handled all messages.
  if (room.isClosed) return GONE;
  return { error: 0, messages };
}
