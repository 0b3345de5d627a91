import { describe, expect, it } from 'vitest';
import { random } from '../random.ts';
import {
  fromWebColor,
  getAlpha,
  HSLColor,
  multiplyAlpha,
  nextRainbowColor,
  RGBColor,
  randomColor,
  toWebColor,
  withAlpha,
  writeColorByte,
} from './colors.ts';

describe('colour texts', () => {
  it.each([
    ['0xff8800', 0.3, '0xff88004c'],
    ['0xff880080', 0.3, '0xff880026'],
    ['0xff8800ff', 2, '0xff8800ff'],
    ['0xff8800ff', -1, '0xff880000'],
    ['0xff8800ff', Number.NaN, '0xff880000'],
    ['0xff8800ff7', 0.5, '0xff880080'],
  ])('%s with alpha times %d is %s', (color, factor, result) => {
    expect(multiplyAlpha(color, factor)).toBe(result);
  });

  it.each([
    ['0xFFaa0080', '#FFaa00', '0xFFaa0080'],
    ['0xffaa00', '#ffaa00', '0xffaa00ff'],
    ['0x123', '#123fff', '0x123fffff'],
    ['0x', '#ffffff', '0xffffffff'],
    ['', '#ffffff', '0xffffffff'],
    ['#ff0000', '#ff0000', '#ff0000fff'],
  ])('%j is drawn %s and completed to %s', (color, web, full) => {
    expect(toWebColor(color)).toBe(web);
    expect(withAlpha(color)).toBe(full);
  });

  it('reads the alpha of full texts only', () => {
    expect(getAlpha('0xff000080')).toBe(128 / 255);
    expect(getAlpha('0xff0000')).toBeUndefined();
    expect(getAlpha('0xff0000801')).toBeUndefined();
  });

  it('takes web colours as they are', () => {
    expect(fromWebColor('#FF0000')).toBe('0xFF0000');
  });

  it.each([
    [255, 'ff'],
    [7, '07'],
    [256, 'f0'],
    [300, 'fc'],
    [4335, 'ff'],
    [-5, '0f'],
  ])('writes %d as %s', (value, text) => {
    expect(writeColorByte(value)).toBe(text);
  });

  it('hands out the rainbow round and round, and random colours', () => {
    const colors = Array.from({ length: 11 }, nextRainbowColor);
    expect([colors[0], colors[9], colors[10]]).toEqual(['0xe66665', '0x993366', '0xe66665']);
    const real = random.next;
    random.next = () => 0.9999;
    expect(randomColor()).toBe('0xffffff');
    random.next = real;
  });
});

describe('colour models', () => {
  it.each([
    ['0xzz0000', [4335, 0, 0, 255]],
    ['#ff0000', [240, 0, 0, 255]],
    ['0x1', [0, 0, 0, 255]],
    ['0x01020304', [1, 2, 3, 4]],
  ])('reads %s', (text, [r = 0, g = 0, b = 0, a]) => {
    expect(RGBColor.fromHex(text)).toEqual(new RGBColor(r, g, b, a));
  });

  it('writes colours for the canvas', () => {
    expect(RGBColor.fromHex('0xff000080').toCss()).toBe('rgba(255, 0, 0, 0.5019607843137255)');
  });

  it.each(['0x808080ff', '0xff00ffff', '0x12345678', '0xe66665ff', '0x00ff01ff', '0x000000ff', '0x0102ffff'])(
    'keeps %s through HSL',
    (color) => {
      expect(HSLColor.fromHex(color).toHex()).toBe(color);
    },
  );

  it('counts hues in sixths of a turn, red first', () => {
    expect(HSLColor.fromHex('0xff00ff')).toEqual(new HSLColor(-1, 1, 0.5, 255));
    expect(HSLColor.fromHex('0x808080')).toEqual(new HSLColor(0, 0, 128 / 255, 255));
  });

  it('inverts', () => {
    expect(HSLColor.fromHex('0xffffff').invert().toHex()).toBe('0x000000ff');
    expect(HSLColor.fromHex('0xff0000').invert().toHex()).toBe('0xff8000ff');
  });
});
