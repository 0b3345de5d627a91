import { HSLColor } from '../foundation/colors/colors.ts';
import { linear } from '../foundation/easing.ts';
import { clamp } from '../foundation/geometry/numbers.ts';

/**
 * The colour brightens to white and darkens into the new one. The hue changes at white, where it cannot be
 * seen; the darker the old colour, the sooner it gets there.
 */
export function interpolatedColor(from: HSLColor, to: HSLColor, elapsed: number, duration: number): HSLColor {
  const saturation = linear(elapsed, from.saturation, to.saturation - from.saturation, duration);
  const alpha = Math.trunc(clamp(linear(elapsed, from.a, to.a - from.a, duration), 0, 255));
  const bothLuminosities = from.luminosity + to.luminosity;
  const white = bothLuminosities > 0 ? Math.trunc((duration * from.luminosity) / bothLuminosities) : 0;
  if (elapsed < white) {
    const luminosity = linear(elapsed, from.luminosity, 1 - from.luminosity, white);
    return new HSLColor(from.hue, saturation, luminosity, alpha);
  }
  // A colour that turns black reaches white only at the end, where no time is left to darken.
  const darkening = duration - white;
  const luminosity = darkening > 0 ? linear(elapsed - white, 1, to.luminosity - 1, darkening) : 1;
  return new HSLColor(to.hue, saturation, luminosity, alpha);
}
