/** Columns of thumbnails that fit into a window of at most this width, in pixels. */
const WIDTHS = [
  { upTo: 700, width: 270 },
  { upTo: 860, width: 350 },
  { upTo: Number.POSITIVE_INFINITY, width: 430 },
];

const LEAST = { width: 400, height: 280 };
/** Above and below the panel. */
const AROUND = 130;

/** Nothing for windows that are too small for the panel. */
export function panelSize(width: number, height: number): { width: number; height: number } | undefined {
  const row = WIDTHS.find(({ upTo }) => width <= upTo);
  if (!row || width <= LEAST.width || height < LEAST.height) return undefined;
  return { width: row.width, height: height - AROUND };
}
