import type { Page } from 'playwright-core';

/**
 * From now on long work on this page pauses wherever it can, and goes on a while later: as if a few topics were
 * thousands, on a slow device. The result lets it go on without waiting.
 */
export async function dawdle(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const now = performance.now.bind(performance);
    let ahead = 0;
    performance.now = () => {
      ahead += 10;
      return now() + ahead;
    };
    const { postMessage } = MessagePort.prototype;
    MessagePort.prototype.postMessage = function (this: MessagePort, message: unknown) {
      setTimeout(() => postMessage.call(this, message), 'hurries' in window ? 0 : 100);
    };
  });
  return () => page.evaluate(() => void Object.assign(window, { hurries: true }));
}

/** The colour in the corner of the window: that of the map's ground, as the last picture has it. */
export const groundOf = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const pen = document.querySelector<HTMLCanvasElement>('#myCanvas')?.getContext('2d');
    return String(pen?.getImageData(0, 0, 1, 1).data);
  });
