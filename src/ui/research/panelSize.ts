/** The panel's width for windows of at most the width `upTo`, in pixels. */
const WIDTHS = [
  { upTo: 700, width: 270 },
  { upTo: 860, width: 350 },
  { upTo: Number.POSITIVE_INFINITY, width: 430 },
];

const MIN_SIZE = { width: 400, height: 280 };
/** Height that the panel leaves free above and below it, together. */
const AROUND = 130;

/** Returns undefined for windows that are too small for the panel. */
export function panelSize(width: number, height: number): { width: number; height: number } | undefined {
  const row = WIDTHS.find(({ upTo }) => width <= upTo);
  if (!row || width <= MIN_SIZE.width || height < MIN_SIZE.height) return undefined;
  return { width: row.width, height: height - AROUND };
}
