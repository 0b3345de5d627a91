import { expect, test, vi } from 'vitest';
import { PageMode } from '../../foundation/pageMode.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { selectAll } from '../../model/live/selection.ts';
import { fakePorts } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { mapSchema } from '../../model/records/mapDocument.ts';
import { toJsonText } from '../../model/records/schema.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { NO_BROWSER, openShell } from '../testing/openShell.ts';
import { HostMaps } from './hostMaps.ts';

function open() {
  // With the real undo history.
  const { controller, settings } = openShell('/', {}, undefined, { person: 'ada', browser: NO_BROWSER });
  settings.isInWebView = true;
  const heard: string[] = [];
  const host = {
    send: (name: string, ..._values: unknown[]) => void heard.push(name),
    sendNewMap: (json: string) => void heard.push(`new: ${JSON.parse(json).name}`),
  };
  const { ports } = fakePorts({ settings });
  const maps = new HostMaps({ controller, ports, host, settings, embeddedMap: () => undefined });
  return { maps, controller, settings, heard };
}

test('a host gets each new map, also when another one is opened at once', () => {
  vi.useFakeTimers();
  const { maps, heard } = open();
  maps.clientNewMap(idOf('one'), 'One');
  maps.clientNewMap(idOf('two'), 'Two');
  maps.clientLoadMap(idOf('three'), toJsonText(mapSchema, mapOf('C')));
  vi.runAllTimers();
  expect(heard).toEqual(['onMapLoaded', 'new: One', 'new: Two']);
  vi.useRealTimers();
});

test('a text that is no map leaves the open one in place, but a map without topics opens', () => {
  const { maps, controller, heard } = open();
  maps.clientLoadMap(idOf('map'), toJsonText(mapSchema, mapOf('C')));
  const map = controller.activeMap;
  for (const text of [undefined, '{}', '[]', '{"guid":"x","name":"Plan"}', '{"topics":[]}']) {
    expect(() => maps.clientLoadMap(idOf('other'), text)).toThrow();
  }
  expect([controller.activeMap, heard]).toEqual([map, ['onMapLoaded']]);
  if (!map) return;
  selectAll(map);
  deleteSelected(map);
  maps.clientLoadMap(idOf('other'), controller.jsonOf(map));
  expect(controller.activeMap?.topics).toHaveLength(0);
});

test('what a host changes in a map that it shows for reading is unsaved', () => {
  const { maps, controller, settings } = open();
  settings.pageMode = PageMode.readOnly;
  maps.clientLoadMap(idOf('map'), toJsonText(mapSchema, mapOf('C')));
  expect(controller.hasChanges).toBe(false);
  const central = controller.activeMap?.central;
  if (central) createSubtopic(central);
  expect(controller.hasChanges).toBe(true);
});

test.each([
  ['native host, which has stored the change', true],
  ['page, which has only made a file of the map', false],
])('in a %s, there is something to save after an undo: %s', (_, isInWebView) => {
  const { maps, controller, settings } = open();
  maps.clientLoadMap(idOf('map'), toJsonText(mapSchema, mapOf('C')));
  settings.isInWebView = isInWebView;
  const central = defined(controller.activeMap?.central, 'central topic');
  const { map } = central;
  controller.jsonOf(map);
  expect(controller.hasChanges).toBe(false);
  createSubtopic(central);
  controller.jsonOf(map);
  map.stack.undo();
  expect(controller.hasChanges).toBe(isInWebView);
});
