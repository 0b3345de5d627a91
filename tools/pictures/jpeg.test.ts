/*
 * Checks the JPEG writer against the decoder of a real browser. A computed picture is encoded,
 * handed to a page as a data address, drawn on a canvas and read back as RGBA values. These are
 * compared with the original numbers one by one. JPEG loses detail, so the test limits the
 * differences and does not ask for equality.
 */
import { chromium } from 'playwright-core';
import { expect, test } from 'vitest';
import { findBrowser } from '../lib/testBrowser.ts';
import { encodeJpeg } from './jpeg.ts';

/**
 * Both sides are multiples of 16, as `encodeJpeg` demands.
 */
const WIDTH = 64;
const HEIGHT = 32;

/** A gradient with a red square, whose edges cut through blocks of 8 by 8 pixels. */
function sample(): number[] {
  const pixels: number[] = [];
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      const inSquare = x >= 20 && x < 40 && y >= 6 && y < 26;
      pixels.push(...(inSquare ? [220, 30, 40] : [x * 4, 120, 255 - y * 6]), 255);
    }
  }
  return pixels;
}

test('a browser reads a written JPEG as the picture that it was', async () => {
  const pixels = sample();
  const address = `data:image/jpeg;base64,${encodeJpeg(pixels, WIDTH, HEIGHT, 92).toString('base64')}`;
  const executablePath = findBrowser();
  const browser = await chromium.launch({
    args: ['--no-sandbox'],
    ...(executablePath ? { executablePath } : {}),
  });
  try {
    const page = await browser.newPage();
    // This function runs inside the page and cannot see variables of the test, so the address is
    // passed as an argument.
    const read = await page.evaluate(async (source) => {
      const image = new Image();
      image.src = source;
      await image.decode();
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
      context?.drawImage(image, 0, 0);
      return [...(context?.getImageData(0, 0, image.width, image.height).data ?? [])];
    }, address);
    expect(read).toHaveLength(pixels.length);
    const off = pixels.map((value, index) => Math.abs(value - (read[index] ?? 0)));
    expect(off.reduce((sum, value) => sum + value, 0) / off.length).toBeLessThan(3);
    // The pixel at (30, 16), well inside the square. Its three colours are checked by themselves,
    // since an average could hide a wrong colour there.
    const center = (16 * WIDTH + 30) * 4;
    expect(Math.max(...off.slice(center, center + 3))).toBeLessThan(8);
  } finally {
    await browser.close();
  }
}, 30_000);
