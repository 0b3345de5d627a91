import { random } from '../random.ts';
import { readWhole } from './coordinates.ts';
import { Point, PolarPoint } from './point.ts';

let isFirstOnCircle = true;

export function degToRad(degrees: number): number {
  return (degrees / 180) * Math.PI;
}

export function radToDeg(radians: number): number {
  return (radians / Math.PI) * 180;
}

/** A whole number from 0 to `max`. */
export function randomUpTo(max: number): number {
  return Math.floor(random.next() * (max + 1));
}

/** A whole number from 0 to `max` - 1: an index into a list of that length. */
export function randomBelow(max: number): number {
  return Math.floor(random.next() * max);
}

/** A whole number from `min` to `max`. */
export function randomBetween(min: number, max: number): number {
  return min + Math.floor(random.next() * (max + 1 - min));
}

export function randomBool(): boolean {
  return random.next() > 0.5;
}

/** A point of the square of that side around the origin; without a side, of a rectangle of 4000 by 3000. */
export function randomPoint(side?: number): Point {
  const width = side ?? 4000;
  const height = side ?? 3000;
  return new Point(random.next() * width - width / 2, random.next() * height - height / 2);
}

/** At a whole number of degrees. */
export function randomPointOnCircle(center: Point, radius: number): Point {
  return center.plus(new PolarPoint(degToRad(randomUpTo(360)), radius).toPoint());
}

/** At a whole number of degrees, but the first one of the program run lies left of the centre. */
export function randomPointLeftFirst(center: Point, radius: number): Point {
  if (!isFirstOnCircle) return randomPointOnCircle(center, radius);
  isFirstOnCircle = false;
  return center.plus(new PolarPoint(Math.PI, radius).toPoint());
}

/** Where the ray from the centre at `angle` leaves the ellipse with half-axes `a` (along x) and `b`. */
export function pointOnEllipse(a: number, b: number, angle: number): Point {
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const distance = (a * b) / Math.sqrt(b * b * cos * cos + a * a * sin * sin);
  return new Point(distance * cos, distance * sin);
}

/** The value, or the limit that it goes beyond; `min` when there is no room between the two. */
export const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(value, max));

/** To the nearest whole number, a half to the even one: 76.5 gives 76, 127.5 gives 128. */
export function roundToEven(value: number): number {
  const rounded = Math.round(value);
  return rounded - value === 0.5 && rounded % 2 !== 0 ? rounded - 1 : rounded;
}

/** True for "true" in any letter case. */
export function parseBool(text: string | null | undefined): boolean {
  return text?.toLowerCase() === 'true';
}

/** The whole number at the start of a text; NaN when it has none, undefined only if there is no text. */
export function parseOptionalInt(text: string | number | null | undefined): number | undefined {
  return text == null ? undefined : readWhole(String(text));
}

/** Enumerations travel as their numbers; numbers that no enumeration knows are kept. */
export const parseOptionalEnum = parseOptionalInt;
