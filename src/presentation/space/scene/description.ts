/**
 * The map as a scene in space, in plain data. Lengths are map units; x grows to the right as on the map, y upwards, and z
 * towards whoever looks at the map from the front.
 */
import type { Picture } from '../../../model/live/ports.ts';
import type { Glyph } from '../letters/typesetter.ts';

export interface Corner {
  readonly x: number;
  readonly y: number;
}

export interface Paint {
  /** "#" and six digits. */
  readonly color: string;
  /** From 0 to 1. */
  readonly alpha: number;
}

/** A figure with depth. */
export interface Solid {
  readonly corners: readonly Corner[];
  /** Where its back is, without the bevel. */
  readonly z: number;
  readonly depth: number;
  /** Front and back stand out by `depth` more, and over that way the sides swell by `size`. */
  readonly bevel: { readonly size: number; readonly depth: number } | null;
  /** Of the front and the back. */
  readonly front: Paint;
  readonly side: Paint;
}

/** A line with depth: a round tube, or a band that lies flat. One that ends where it begins is a ring. */
export interface Strand {
  readonly corners: readonly Corner[];
  /** Of its middle. */
  readonly z: number;
  readonly width: number;
  /** Undefined for a tube. */
  readonly depth?: number;
  readonly paint: Paint;
}

/** From where something can be seen: the other side would show it mirrored. */
export type SeenFrom = 'front' | 'behind';

export interface Letter {
  readonly glyph: Glyph;
  readonly seenFrom: SeenFrom;
  /** Where the letter starts on its baseline. Its depth reaches from there towards the side from which it is seen. */
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /** The font size, in map units. */
  readonly size: number;
  readonly paint: Paint;
}

/** Something flat, in its own colours whatever the light. */
export interface Flat {
  readonly seenFrom: SeenFrom;
  /** Its middle. */
  readonly x: number;
  readonly y: number;
  readonly z: number;
  readonly width: number;
  readonly height: number;
}

export interface Card extends Flat {
  readonly picture: Picture;
  readonly alpha: number;
}

/** A line of text with characters that the 3D fonts lack, drawn as on the map. */
export interface Label extends Flat {
  readonly text: string;
  readonly font: string;
  readonly paint: Paint;
}

/** The parts of a scene, while it is being described. */
export interface SceneParts {
  readonly solids: Solid[];
  readonly strands: Strand[];
  readonly letters: Letter[];
  readonly cards: Card[];
  readonly labels: Label[];
}

export type SceneDescription = { readonly [K in keyof SceneParts]: Readonly<SceneParts[K]> } & {
  /** The colour of the map. */
  readonly background: string;
};
