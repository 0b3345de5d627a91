import type { CDPSession } from 'playwright-core';

interface Place {
  readonly x: number;
  readonly y: number;
}

/** One place or more. */
export type Places = readonly [Place, ...Place[]];

interface Dragged {
  readonly items: { mimeType: string; data: string }[];
  readonly files: string[];
}

/** Drags a picture from the desktop over these places of the page, and drops it at the last one. */
export const dropPicture = (hands: CDPSession, ...places: Places): Promise<void> =>
  drop(
    hands,
    { items: [], files: [`${process.cwd()}/dist/pictures/global/images/Academics/Art.png`] },
    places,
  );

/** Drags a link or a picture from another page. */
export const dropAddress = (hands: CDPSession, address: string, ...places: Places): Promise<void> =>
  drop(hands, { items: [{ mimeType: 'text/plain', data: address }], files: [] }, places);

async function drop(hands: CDPSession, dragged: Dragged, places: Places): Promise<void> {
  const data = { ...dragged, dragOperationsMask: 1 };
  const move = (type: 'dragEnter' | 'dragOver' | 'drop', place: Place) =>
    hands.send('Input.dispatchDragEvent', { type, ...place, data });
  await move('dragEnter', places[0]);
  for (const place of places) await move('dragOver', place);
  await move('drop', places.at(-1) ?? places[0]);
}
