import {
  CanvasTexture,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  PlaneGeometry,
  SRGBColorSpace,
  Texture,
} from 'three';
import { isRightToLeft } from '../../../foundation/texts/textDirection.ts';
import type { Picture } from '../../../model/live/ports.ts';
import { baselineOf } from '../../../view2d/canvas/baseline.ts';
import { withStandIn } from '../../../view2d/canvas/fontStack.ts';
import { isReadable } from '../../../view2d/canvas/pictureStore.ts';
import type { Card, Flat, Label } from '../scene/description.ts';

/** Keeps pictures sharp that are seen from the side. */
const SHARPNESS = 8;
/** Canvas pixels for each map unit of a text. */
const DENSITY = 4;
/** Width of the line around the letters of a label, in map units. */
const BOLDER = 0.5;
/** Pixels with less opacity than this are not drawn, so they hide nothing behind them. */
const CLEAR = 0.02;

export function cardsOf(cards: readonly Card[]): Object3D[] {
  const textures = new Map<Picture, Texture | undefined>();
  return cards.flatMap((card) => {
    const { picture } = card;
    if (!textures.has(picture)) textures.set(picture, textureOf(picture));
    const texture = textures.get(picture);
    return texture ? [flat(card, texture, card.alpha)] : [];
  });
}

/** Returns undefined for a picture that the page may not read, as it would come out black. */
function textureOf(picture: Picture): Texture | undefined {
  if (!(picture instanceof HTMLImageElement) || !picture.complete || !isReadable(picture)) return undefined;
  const texture = new Texture(picture);
  texture.needsUpdate = true;
  return texture;
}

function flat(
  { seenFrom, x, y, z, width, height }: Flat,
  texture: Texture,
  alpha: number,
): Mesh<PlaneGeometry, MeshBasicMaterial> {
  texture.colorSpace = SRGBColorSpace;
  texture.anisotropy = SHARPNESS;
  const material = new MeshBasicMaterial({
    map: texture,
    transparent: true,
    opacity: alpha,
    alphaTest: CLEAR,
  });
  const mesh = new Mesh(new PlaneGeometry(width, height), material);
  mesh.position.set(x, y, z);
  if (seenFrom === 'behind') mesh.rotation.y = Math.PI;
  return mesh;
}

export function labelsOf(labels: readonly Label[]): Object3D[] {
  const textures = new Map<string, Texture>();
  return labels.map((label) => {
    const { text, font, paint, width } = label;
    const key = [font, paint.color, width, text].join();
    const texture = textures.get(key) ?? new CanvasTexture(write(label));
    textures.set(key, texture);
    return flat(label, texture, paint.alpha);
  });
}

function write({ text, font, paint, width, height }: Label): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(DENSITY * width);
  canvas.height = Math.ceil(DENSITY * height);
  const context = canvas.getContext('2d');
  if (!context) return canvas;
  context.scale(canvas.width / width, canvas.height / height);
  context.font = withStandIn(font);
  context.textAlign = 'left';
  context.direction = isRightToLeft(text) ? 'rtl' : 'ltr';
  context.fillStyle = context.strokeStyle = paint.color;
  const baseline = baselineOf(font);
  context.fillText(text, 0, baseline);
  // As dark as letters with depth.
  context.lineWidth = BOLDER;
  context.strokeText(text, 0, baseline);
  return canvas;
}
