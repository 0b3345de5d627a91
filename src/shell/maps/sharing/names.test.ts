import { expect, test } from 'vitest';
import { namesOf } from './names.ts';

test('people of the same name are told apart, alike for everybody, and windows of one person are not', () => {
  const people = [
    { page: 'p2 x', name: 'Zoe' },
    { page: 'p5 x', name: 'Curlew' },
    { page: 'p1 x', name: 'Curlew' },
    { page: 'p5 y', name: 'Curlew' },
    { page: 'p3 x', name: 'adam' },
    { page: 'p4 x', name: 'Curlew 2' },
  ];
  const names = namesOf(people);
  expect([...names.values()]).toEqual(['adam', 'Curlew', 'Curlew 2', 'Curlew 3', 'Zoe']);
  expect(names.get('p5')).toBe('Curlew 3');
  expect(namesOf(people.toReversed())).toEqual(names);
});
