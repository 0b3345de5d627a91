import { cubicEaseIn, cubicEaseOut, expoEaseIn, expoEaseOut, quadEaseInOut } from '../foundation/easing.ts';

/** A layer's opacity on top of its own; null leaves the layer as it is drawn. */
export type Opacity = number | null;

/** What of a topic, relationship or boundary can fade on its own. Indicators fade with the icons. */
export const ITEM_LAYER = {
  fill: 0,
  tie: 1,
  outline: 2,
  selection: 3,
  text: 4,
  image: 5,
  icons: 6,
} as const;

const ITEM_LAYERS = Object.values(ITEM_LAYER);

const { tie: TIE, outline, selection, text, image, icons } = ITEM_LAYER;

/** The layers that fade with a kind of change; image and icons always go along. */
export const FADING_LAYERS = {
  /** Shapes, and topics that are detached. */
  all: Object.values(ITEM_LAYER),
  /** Tie width and shape. */
  tie: [TIE, image, icons],
  /** Line width and pattern. */
  outline: [outline, selection, image, icons],
  /** Font name, size, bold and italic. */
  text: [text, image, icons],
} as const;

/** What fades behind the items: the map's colour and its two pictures. */
export const MAP_LAYER = { color: 0, background: 1, foreground: 2 } as const;

/** What fades: an item or the map, with an opacity for each of its layers. */
export interface Fadable {
  readonly opacities: Opacity[];
  /** For what other programs fade along with the item. */
  readonly extraOpacities: Opacity[];
}

/** The tie of a topic comes later and goes sooner than the rest, so it has an opacity of its own. */
export function setOpacities(item: Fadable, rest: Opacity, tie: Opacity): void {
  for (const layer of ITEM_LAYERS) item.opacities[layer] = layer === ITEM_LAYER.tie ? tie : rest;
}

/** How opaque things are, and the ties to them, some milliseconds after they have begun to change. */
type Opacities = (elapsed: number, duration: number) => readonly [rest: number, tie: number];

export const fadingIn: Opacities = (t, d) => [quadEaseInOut(t, 0, 1, d), cubicEaseIn(t, 0, 1, d)];
export const fadingOut: Opacities = (t, d) => [quadEaseInOut(t, 1, -1, d), cubicEaseOut(t, 1, -1, d)];
/** For an old look that gives way to a new one. */
export const crossFadingOut: Opacities = (t, d) => [cubicEaseOut(t, 1, -1, d), expoEaseOut(t, 1, -1, d)];
export const crossFadingIn: Opacities = (t, d) => [cubicEaseIn(t, 0, 1, d), expoEaseIn(t, 0, 1, d)];
