// The way into a room for pages whose WebSocket does not come through: they say everything in one call, and get all
// that the room has for them.
import { fromBase64, toBase64 } from 'lib0/buffer';
import type { Call } from '../call.ts';
import { Refusal } from '../refusal.ts';
import type { Member } from './room.ts';

/** The page opens the map anew. */
const GONE = { error: 1 };

function readMessages(text: string): Uint8Array[] {
  try {
    return text.split(' ').map(fromBase64);
  } catch {
    throw new Refusal(400, 'These are no messages.');
  }
}

export async function exchange(call: Call): Promise<unknown> {
  const { rooms, turns } = call.service;
  const key = await call.storedMap();
  const said = readMessages(call.text);
  const room = await turns.take(key, () => rooms.find(key));
  if (room?.id !== call.query('room')) return GONE;
  const messages: string[] = [];
  let isRefused = false;
  const member: Member = {
    page: call.query('page'),
    readOnly: false,
    send: (message) => messages.push(toBase64(message)),
    expel: () => {
      isRefused = true;
    },
    dismiss() {},
  };
  room.noteCall(member.page);
  room.enter(member);
  for (const message of said) await room.hear(member, message);
  rooms.leave(key, room, member, true);
  if (isRefused) throw new Refusal(400, 'These values cannot be shared.');
  return { error: 0, messages };
}
