/** The product's one sheet of colours, type, corners and shadows; the page, the canvas menus and the map styles take from it. */
export const look = {
  canvas: '#fbfaf7',
  surface: '#ffffff',
  rail: '#f1f3f5',
  hover: '#e6e9ed',
  ink: '#2b3444',
  icon: '#3b4658',
  quiet: '#5b6675',
  off: '#a9b2bf',
  line: '#e2e6eb',
  accent: '#009444',
  active: '#52b680',
  chosen: '#e8f5ee',
  radius: 12,
  radiusSmall: 8,
  shadow: '0 1px 2px rgba(31,39,51,.08), 0 10px 28px rgba(31,39,51,.12)',
  font: 'system-ui, "Segoe UI", "Liberation Sans", sans-serif',
  fontSize: 13,
  iconSize: 22,
  iconStroke: 1.7,
  target: 44,
  mapMotion: 300,
  pageMotion: 120,
} as const;

/** Sizes are in pixels, for browsers with an ordinary size of text. The page's tools grow with a larger one. */
export const inRem = (pixels: number): string => `${pixels / 16}rem`;
