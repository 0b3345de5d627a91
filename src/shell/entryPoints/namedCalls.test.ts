import { expect, test } from 'vitest';
import { createHands } from '../../interaction/machine/testing/hands.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { callByName } from './namedCalls.ts';

const NO_ITEM = '00000000-0000-0000-0000-000000000000';

/** Page pixels are map units here, and the surface has twice as many. */
function openHost(outline = 'C\n  A\n    A1\n  B') {
  const hands = createHands({}, outline, 2);
  const { machine, map, settings } = hands;
  settings.openKeyboardOnNewTopic = true;
  return { ...hands, ask: (name: string, value?: string) => callByName(map, () => machine, name, value) };
}

test('a host learns where items and menus stand in the page', () => {
  const { ask, map, topic, settings } = openHost();
  const { x, y, width, height } = topic('A').box.rect;
  expect(ask('getSelectedItemGeometry')).toEqual({ name: 'getSelectedItemGeometry', value: '', ok: 0 });
  ask('selectItemByID', idOf('A'));
  expect(ask('getSelectedItemGeometry')).toMatchObject({ ok: 1, x, y, w: width, h: height });
  expect(ask('getSelectedItemCollapseGeometry')).toMatchObject({ ok: 1, w: expect.any(Number) });
  ask('selectItemByID', idOf('B'));
  expect(ask('getSelectedItemCollapseGeometry')).toMatchObject({ ok: 0 });
  const central = topic('C').box.rect;
  expect(ask('getCentralTopicGeometry')).toMatchObject({ ok: 1, x: central.x, y: central.y });

  map.overlays.quickMenu = topic('A').box.center;
  map.overlays.reParentMenu = topic('A').box.center;
  expect(ask('getQuickMenuGeometry')).toMatchObject({ ok: 1, r: 22, right: 1 });
  settings.actionWasFinger = true;
  expect(ask('getQuickMenuGeometry')).toMatchObject({ r: 44 });
  expect(ask('getReParentMenuGeometry')).toMatchObject({ r1: 60, r2: 100 });
});

test('a host selects items, and hits them by points of the page', () => {
  const { ask, map, topic } = openHost();
  expect(ask('selectItemByID', idOf('A'))).toMatchObject({ ok: 1, id: idOf('A') });
  expect(ask('selectItemByID', idOf('nobody'))).toMatchObject({ ok: 0, id: NO_ITEM });
  expect(map.selectedItems).toEqual([]);
  expect(ask('selectCentralTopic', 'false')).toMatchObject({ ok: 1, id: idOf('C') });
  ask('selectAll', '1,0,0');
  expect(map.selectedItems).toHaveLength(4);
  expect(ask('getSelectedTopicIDs')).toMatchObject({ ids: ['C', 'A', 'A1', 'B'].map(idOf) });
  ask('unSelectAll');
  expect(map.selectedItems).toEqual([]);
  const { x, y } = topic('B').box.center;
  expect(ask('hitTest', `${x},${y}`)).toMatchObject({ ok: 1, id: idOf('B'), itemType: 1 });
  expect(ask('hitTest', '900,690')).toMatchObject({ ok: 1, id: map.id, itemType: 0 });
});

test('a host makes topics and relationships at a point; undo takes back both at once', () => {
  const { ask, map, topic, stack, log, comeToRest } = openHost();
  expect(ask('addTopicWithPosition', '500,300')).toMatchObject({ ok: 0, id: NO_ITEM });
  ask('selectItemByID', idOf('A'));
  expect(ask('addTopicWithPosition', '500,300')).toMatchObject({ ok: 1, id: map.lastSelected?.id });
  expect(map.lastSelectedTopic?.parent).toBe(topic('A'));
  expect(log).toContain('text box: ');

  ask('selectItemByID', idOf('A'));
  const { x, y } = topic('B').box.center;
  expect(ask('addRelationWithPosition', `${x},${y}`)).toMatchObject({
    ok: 1,
    floating: 0,
    floatingId: NO_ITEM,
  });
  expect(map.lastSelected).toBe(topic('B'));

  const before = map.allMapItems.length;
  expect(ask('addRelationWithPosition', '700,600')).toMatchObject({
    ok: 1,
    floating: 1,
    floatingId: map.lastSelected?.id,
  });
  expect(map.allMapItems).toHaveLength(before + 2);
  stack.undo();
  comeToRest();
  expect(map.allMapItems).toHaveLength(before);
});

test('unknown calls, and all without a map, are answered as such', () => {
  const { ask } = openHost();
  expect(ask('toString', 'x')).toEqual({ name: 'toString', value: 'x', ok: -1 });
  const noGuide = () => {
    throw new Error('There is no map to act on');
  };
  expect(callByName(null, noGuide, 'unSelectAll')).toEqual({ name: 'unSelectAll', value: '', ok: -1 });
});
