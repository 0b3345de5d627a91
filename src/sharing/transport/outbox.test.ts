/*
 * Drives an outbox with a fake packer of fixed output size and records the kind or length of
 * whatever it sends, to check order and flow control.
 */
import { expect, test } from 'vitest';
import { PACKED, readMessage } from './messages.ts';
import { MAX_PIECES, Outbox } from './outbox.ts';

const SHORT = Uint8Array.of(1);
const LONG = new Uint8Array(1_000_000).fill(2);

function openOutbox(allowedPieces: number | undefined, packedTo: number) {
  const sent: string[] = [];
  const outbox = new Outbox({
    send: (bytes) => sent.push(readMessage(bytes)?.kind ?? `${bytes.length} bytes`),
    pack: async () => new Uint8Array(packedTo).fill(PACKED),
    allowedPieces,
  });
  return { outbox, sent };
}

test('only a few pieces of a long message are under way at a time, and later messages follow them', async () => {
  // Packed to 90,000 bytes, the long message makes six pieces of at most 16,384, so two still wait
  // after the first four.
  const { outbox, sent } = openOutbox(MAX_PIECES, 90_000);
  for (const message of [LONG, SHORT]) outbox.send(message);
  await expect.poll(() => sent).toEqual(Array(4).fill('piece'));
  outbox.allowPieces(1);
  await expect.poll(() => sent).toEqual(Array(5).fill('piece'));
  outbox.allowPieces(1);
  await expect.poll(() => sent).toEqual([...Array(6).fill('piece'), '1 bytes']);
  outbox.send(SHORT);
  // Checked without polling: once nothing waits, a short message goes out within the call itself.
  expect(sent).toHaveLength(8);
});

test('long messages are sent whole to a side that has not said that it takes pieces', async () => {
  const { outbox, sent } = openOutbox(undefined, 90_000);
  for (const message of [LONG, SHORT]) outbox.send(message);
  await expect.poll(() => sent).toEqual(['90000 bytes', '1 bytes']);
});
