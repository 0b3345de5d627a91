import { getAlpha, toWebColor } from '../../foundation/colors/colors.ts';

/** A map colour as the drawing surface wants it. */
interface Ink {
  /** "#" and six digits. */
  readonly web: string;
  /** From 0 to 1: goes into the opacity of what is drawn, see `Pen.fade`. */
  readonly alpha: number;
}

/** A map has few colours, but a colour animation makes new ones in every frame. */
const MAX_INKS = 2000;
const inks = new Map<string, Ink>();

/** Takes a colour text as maps hold it ("0xRRGGBBAA"). */
export function inkOf(color: string): Ink {
  const known = inks.get(color);
  if (known) return known;
  if (inks.size >= MAX_INKS) inks.clear();
  const ink = { web: toWebColor(color), alpha: getAlpha(color) ?? 1 };
  inks.set(color, ink);
  return ink;
}
