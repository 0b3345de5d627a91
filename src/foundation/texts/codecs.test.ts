import { afterEach, describe, expect, it, vi } from 'vitest';
import { base64, base64urlsafe, utf8 } from './codecs.ts';

afterEach(() => vi.restoreAllMocks());

describe('utf8', () => {
  it.each([
    ['plain', [0x41], 'A'],
    ['two, three and four bytes', [0xc3, 0xa9, 0xe2, 0x82, 0xac, 0xf0, 0x9f, 0x98, 0x80], 'é€😀'],
    ['a pair of surrogates of three bytes each', [0xed, 0xa0, 0xbd, 0xed, 0xb8, 0x80], '😀'],
    ['an overlong form', [0xc1, 0x81], 'A'],
    ['four bytes beyond the last character', [0xf4, 0x90, 0x80, 0x80], '\u4400\u0000'],
    ['a cut end', [0xe2, 0x82], '\u2080'],
  ])('reads %s', (_, bytes, text) => {
    expect(utf8.decode(bytes)).toBe(text);
  });

  it('keeps long texts and refuses half characters', () => {
    const text = 'Aé€😀'.repeat(10_000);
    expect(utf8.decode(utf8.encode(text))).toBe(text);
    expect(() => utf8.encode('half \ud83d of it')).toThrow();
  });
});

describe('base64', () => {
  it('has a web and an Android form', () => {
    const forms = [
      base64,
      base64urlsafe,
      { encode: base64urlsafe.encodeAndroid, decode: base64urlsafe.decodeAndroid },
    ];
    expect(forms.map((form) => form.encode('????'))).toEqual(['Pz8/Pw==', 'Pz8!Pw__', 'Pz8_Pw==']);
    for (const form of forms) {
      for (const text of ['', 'a', 'ab', 'abc', '????', '>>>é€😀'])
        expect(form.decode(form.encode(text))).toBe(text);
    }
  });

  it('reads what Android hosts make of it: without an end, and in lines', () => {
    const texts = ['Pz8_Pw', 'Pz8_\nPw==\n', 'YWI', 'YWJj'].map((text) => base64urlsafe.decodeAndroid(text));
    expect(texts).toEqual(['????', '????', 'ab', 'abc']);
  });

  it('takes bytes from any list', () => {
    expect([[0x61, 0x62], new Uint8Array([0x61, 0x62])].map(base64.encodeFromBytes)).toEqual([
      'YWI=',
      'YWI=',
    ]);
  });

  it('skips foreign characters and names them', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    expect(base64.decode('YW\nJjé')).toBe('abc');
    expect(warn.mock.calls).toEqual([
      ['WARN: Illegal characters (code=10) in position 2'],
      ['WARN: Illegal characters (code=233) in position 5'],
    ]);
  });

  it('gives nothing for a text that ends too early', () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    expect(base64.decode('YQ')).toBeUndefined();
    expect(error).toHaveBeenCalledWith('ERROR: Corrupted base64 string');
    expect(base64.decode('YQ==')).toBe('a');
  });
});
