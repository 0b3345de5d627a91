import type { CDPSession } from 'playwright-core';

interface Place {
  readonly x: number;
  readonly y: number;
}

/** At least one. */
export type Places = readonly [Place, ...Place[]];

/** Drags a picture from the desktop over these places of the page, and drops it at the last one. */
export async function dropPicture(hands: CDPSession, ...places: Places): Promise<void> {
  const data = {
    items: [],
    files: [`${process.cwd()}/dist/pictures/global/images/Academics/Art.png`],
    dragOperationsMask: 1,
  };
  const move = (type: 'dragEnter' | 'dragOver' | 'drop', place: Place) =>
    hands.send('Input.dispatchDragEvent', { type, ...place, data });
  await move('dragEnter', places[0]);
  for (const place of places) await move('dragOver', place);
  await move('drop', places.at(-1) ?? places[0]);
}
