import { randomUpTo, roundToEven } from '../geometry/numbers.ts';

/**
 * Maps hold colours as texts: "0x" and hex digit pairs for red, green, blue and, optionally, alpha. Without
 * the alpha pair a colour is opaque.
 */
const FULL_LENGTH = 10;

export const RAINBOW = [
  '0xe66665',
  '0xf47e43',
  '0xffd602',
  '0x9295ca',
  '0x076bb6',
  '0xae70ca',
  '0x9eceb4',
  '0xadcbe7',
  '0xcdb48c',
  '0x993366',
] as const;

let rainbowIndex = -1;

/** Anything that is no hex digit, also past the end of the text, reads as 255. */
function readDigit(text: string, position: number): number {
  const code = text.charCodeAt(position);
  if (code >= 48 && code <= 57) return code - 48;
  const letter = code | 32; // in lower case
  return letter >= 97 && letter <= 102 ? letter - 87 : 255;
}

/** Anything outside 0 to 15 is written as f. */
function writeDigit(value: number): string {
  return '0123456789abcdef'[value] ?? 'f';
}

export function readColorByte(text: string, position: number): number {
  return 16 * readDigit(text, position) + readDigit(text, position + 1);
}

export function writeColorByte(value: number): string {
  return writeDigit(Math.trunc(value / 16)) + writeDigit(value % 16);
}

/** From 0 to 1; undefined when the text has no alpha. */
export function getAlpha(color: string): number | undefined {
  return color.length === FULL_LENGTH ? readColorByte(color, 8) / 255 : undefined;
}

export function multiplyAlpha(color: string, factor: number): string {
  const full = withAlpha(color);
  const alpha = roundToEven(factor * readColorByte(full, 8)) || 0;
  return full.slice(0, 8) + writeColorByte(Math.min(Math.max(alpha, 0), 255));
}

/** The text with its alpha pair: cut, or filled up with f. */
export function withAlpha(color: string): string {
  return color.length < 2 ? '0xffffffff' : color.slice(0, FULL_LENGTH).padEnd(FULL_LENGTH, 'f');
}

/** "#" and six digits, for drawing. The alpha pair falls away: see `getAlpha`. */
export function toWebColor(color: string): string {
  const web = color.replace('0x', '#');
  return web.length < 2 ? '#ffffff' : web.slice(0, 7).padEnd(7, 'f');
}

/** Takes six digits; widen short web colours ("#f00") first. */
export function fromWebColor(color: string): string {
  return color.replace('#', '0x');
}

export function randomColor(): string {
  const channel = () => writeColorByte(randomUpTo(255));
  return `0x${channel()}${channel()}${channel()}`;
}

/** The next colour of the cycle that colours branches; all maps of a page share one cycle. */
export function nextRainbowColor(): string {
  rainbowIndex = (rainbowIndex + 1) % RAINBOW.length;
  return RAINBOW[rainbowIndex] ?? RAINBOW[0];
}

/** Whole numbers from 0 to 255. */
export class RGBColor {
  constructor(
    public r: number,
    public g: number,
    public b: number,
    public a = 255,
  ) {}

  static fromHex(color: string): RGBColor {
    return new RGBColor(
      color.length > 3 ? readColorByte(color, 2) : 0,
      color.length > 5 ? readColorByte(color, 4) : 0,
      color.length > 7 ? readColorByte(color, 6) : 0,
      color.length === FULL_LENGTH ? readColorByte(color, 8) : 255,
    );
  }

  toHex(): string {
    return `0x${[this.r, this.g, this.b, this.a].map(writeColorByte).join('')}`;
  }

  toCss(): string {
    return `rgba(${this.r}, ${this.g}, ${this.b}, ${this.a / 255})`;
  }

  getCopy(): RGBColor {
    return new RGBColor(this.r, this.g, this.b, this.a);
  }
}

/** Hue in sixths of a turn (from -1 up to 5), saturation and luminosity from 0 to 1, alpha from 0 to 255. */
export class HSLColor {
  constructor(
    public hue: number,
    public saturation: number,
    public luminosity: number,
    public a = 255,
  ) {}

  static fromRGB(color: RGBColor): HSLColor {
    const r = color.r / 255;
    const g = color.g / 255;
    const b = color.b / 255;
    const max = Math.max(r, g, b);
    const min = Math.min(r, g, b);
    const delta = max - min;
    const luminosity = (max + min) / 2;
    if (delta === 0) return new HSLColor(0, 0, luminosity, color.a);

    const saturation = delta / (luminosity < 0.5 ? max + min : 2 - max - min);
    let hue = 4 + (r - g) / delta;
    if (r === max) hue = (g - b) / delta;
    else if (g === max) hue = 2 + (b - r) / delta;
    return new HSLColor(hue, saturation, luminosity, color.a);
  }

  static fromHex(color: string): HSLColor {
    return HSLColor.fromRGB(RGBColor.fromHex(color));
  }

  toRGB(): RGBColor {
    const { saturation, luminosity } = this;
    if (saturation === 0) {
      const grey = roundToEven(luminosity * 255);
      return new RGBColor(grey, grey, grey, this.a);
    }
    const high =
      luminosity < 0.5 ? luminosity * (1 + saturation) : luminosity + saturation - luminosity * saturation;
    const low = 2 * luminosity - high;
    const turn = this.hue / 6;
    const channel = (shift: number) => roundToEven(channelAt(turn + shift, low, high) * 255);
    return new RGBColor(channel(THIRD), channel(0), channel(-THIRD), this.a);
  }

  toHex(): string {
    return this.toRGB().toHex();
  }

  /** Light for dark, and a slightly turned hue: the colour of shadows on a background of this colour. */
  invert(): HSLColor {
    const hue = this.hue > 0.5 ? this.hue - 0.5 : this.hue + 0.5;
    return new HSLColor(hue, this.saturation, 1 - this.luminosity, this.a);
  }
}

// These decimals, not the nearest doubles: channels that end close to a half must round as they always did.
const THIRD = 0.333333333333333;
const TWO_THIRDS = 0.666666666666667;

/** How bright a channel is at its place on the colour circle, counted in turns. */
function channelAt(turn: number, low: number, high: number): number {
  let place = turn < 0 ? turn + 1 : turn;
  if (place > 1) place -= 1;
  if (6 * place < 1) return low + (high - low) * 6 * place;
  if (2 * place < 1) return high;
  if (3 * place < 2) return low + (high - low) * (TWO_THIRDS - place) * 6;
  return low;
}
