import { describe, expect, it } from 'vitest';
import { Guid, newSessionId } from './guid.ts';

const CANONICAL = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

describe('Guid', () => {
  it('reads every spelling of a GUID', () => {
    const id = Guid.from('1a2b3c4d-0000-1111-2222-333344445555');
    for (const text of [
      '{1A2B3C4D-0000-1111-2222-333344445555}',
      '1A2B3C4D000011112222333344445555',
      ' 1a2b3c4d-0000-1111-2222-333344445555 ',
    ]) {
      expect(Guid.from(text)).toBe(id);
    }
    expect(Guid.isEmpty(Guid.from(''))).toBe(true);
    expect(Guid.from('00000000000000000000000000000000')).toBe(Guid.empty);
  });

  it('turns any other text into a GUID of its own', () => {
    const texts = [
      'root',
      'Root',
      'topic 1',
      'topic 2',
      '"><script>',
      '1a2b3c4d',
      'é',
      'ab',
      'ba',
      'aa',
      'a',
    ];
    const ids = texts.map(Guid.from);
    for (const id of ids) expect(id).toMatch(CANONICAL);
    expect(new Set(ids).size).toBe(texts.length);
    // Stored maps refer to it.
    expect(Guid.from('root')).toBe('e413d467-ceaa-8754-8420-6b29dd1cafd1');
  });

  it('makes a new one each time', () => {
    const ids = Array.from({ length: 2000 }, Guid.create);
    expect(new Set(ids).size).toBe(ids.length);
    for (const id of ids)
      expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  });

  it('counts on from any identifier', () => {
    const start = Guid.from('1a2b3c4d-0000-4111-8222-fffffffffffe');
    expect(Guid.after(start, 1)).toBe('1a2b3c4d-0000-4111-8222-ffffffffffff');
    expect(Guid.after(start, 3)).toBe('1a2b3c4d-0000-4111-8222-000000000001');
  });

  it('reads optional identifiers and lists', () => {
    expect(Guid.parseOptional(undefined)).toBeUndefined();
    expect(Guid.parseOptional('')).toBe(Guid.empty);
    expect(Guid.parseNGuids(null)).toEqual([]);
    expect(Guid.parseNGuids('')).toEqual([]);
    const id = Guid.create();
    expect(Guid.parseNGuids(`${id},`)).toEqual([id, Guid.empty]);
  });
});

it('numbers items from 1', () => {
  expect([newSessionId(), newSessionId()]).toEqual([1, 2]);
});
