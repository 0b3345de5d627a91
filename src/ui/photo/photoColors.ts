import { clamp } from '../../foundation/geometry/numbers.ts';

/** Factors: 1 leaves a picture as it is. */
export interface PhotoColors {
  readonly brightness: number;
  readonly contrast: number;
  readonly saturation: number;
}

/** The CSS filter that shows the colours on an element of the page. */
export const asFilter = ({ brightness, contrast, saturation }: PhotoColors): string =>
  `brightness(${brightness}) contrast(${contrast}) saturate(${saturation})`;

const toTone = (value: number) => clamp(value, 0, 255);

/** How much of the brightness that people see comes from red, green and blue. */
const [RED, GREEN, BLUE] = [0.213, 0.715, 0.072];

/** Changes pixels (red, green, blue and opacity) as `asFilter` shows them: not every browser can filter a canvas. */
export function changeColors(pixels: Uint8ClampedArray, colors: PhotoColors): void {
  const { brightness, contrast, saturation } = colors;
  const tones = Float32Array.from({ length: 256 }, (_, tone) =>
    toTone((toTone(tone * brightness) - 127.5) * contrast + 127.5),
  );
  const toneAt = (at: number) => tones[pixels[at] ?? 0] ?? 0;
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = [toneAt(at), toneAt(at + 1), toneAt(at + 2)];
    const grey = RED * red + GREEN * green + BLUE * blue;
    pixels[at] = grey + saturation * (red - grey);
    pixels[at + 1] = grey + saturation * (green - grey);
    pixels[at + 2] = grey + saturation * (blue - grey);
  }
}
