import { expect, test } from 'vitest';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { titleOf } from './mainController.ts';

test('files of a map are called as the page of maps calls it, also when nobody has named it', () => {
  const { map } = openTestMap('Party\n  Guests');
  const titles = ['Plan', 'MyMap', ''].map((name) => {
    map.name.setValue(name);
    return titleOf(map);
  });
  map.central?.text.setValue('');
  expect([...titles, titleOf(map)]).toEqual(['Plan', 'Party', 'Party', 'MyMap']);
});
