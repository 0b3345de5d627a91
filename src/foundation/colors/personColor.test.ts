import { expect, test } from 'vitest';
import { personColor, personColors } from './personColor.ts';

test('people who see each other have different colours, the same for all of them, and most keep theirs', () => {
  const names = ['Heron', 'Otter', 'Fox', 'Badger', 'Hedgehog', 'Swift', 'Beaver', 'Lynx', 'Stork', 'Mole'];
  const colors = personColors(names);
  expect(new Set(colors.values()).size).toBe(names.length);
  expect(personColors(names.toReversed())).toEqual(colors);
  expect(personColors(['Heron']).get('Heron')).toBe(personColor('Heron'));
  // More than there are colours share them evenly.
  const twenty = personColors(names.flatMap((name) => [name, `${name} 2`]));
  for (const color of colors.values())
    expect([...twenty.values()].filter((other) => other === color)).toHaveLength(2);
});
