import { expect, test, vi } from 'vitest';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { bindEntryPoints, type EntryPointFunctions } from './bind.ts';

type Scope = Record<string, (...sent: unknown[]) => unknown>;

function bound(functions: Partial<EntryPointFunctions>, { isOpen = true } = {}) {
  const scope: Scope = {};
  const { map } = openTestMap('Plan');
  bindEntryPoints(scope, {}, { activeMap: () => (isOpen ? map : null), commands: () => functions });
  const call = (name: keyof EntryPointFunctions, ...sent: unknown[]) =>
    scope[`orvella_backend_${name}`]?.(...sent);
  return { call, map };
}

test.each([
  ['changeTopicShape', ['3px'], [3]],
  ['changeTopicShape', [], [undefined]],
  ['changeMapStyle', ['0x1A'], [26]],
  ['changeMapStyle', [37], [37]],
  ['changeFontBold', ['True'], [false]],
  ['changeFontBold', ['true'], [true]],
  ['changeFillColor', ['0xff000080'], ['0xff000080']],
  ['changeFillColor', ['#ff0000'], ['0xff0000']],
  ['viewRotate', ['-15'], [-15]],
  ['viewRotate', ['abc'], [undefined]],
  ['changeTopicImage', ['{6BA7B810-9DAD-11D1-80B4-00C04FD430C8}'], ['6ba7b810-9dad-11d1-80b4-00c04fd430c8']],
] as const)('%s sent %o gets %o', (name, sent, read) => {
  const command = vi.fn();
  const { call, map } = bound({ [name]: command });
  call(name, ...sent);
  expect(command).toHaveBeenCalledExactlyOnceWith(map, ...read);
});

test.each([
  ['changeTopicShape', ['x3']],
  ['changeTopicShape', ['']],
  ['changeMapStyle', []],
  ['coreNewMap', ['[]', 'id', 'name']],
  ['coreNewMap', ['no JSON', 'id', 'name']],
] as const)('%s sent %o fails before anything happens', (name, sent) => {
  const command = vi.fn();
  const { call } = bound({ [name]: command });
  expect(() => call(name, ...sent)).toThrow();
  expect(command).not.toHaveBeenCalled();
});

test('nothing runs without a map that it needs', () => {
  const command = vi.fn();
  const closed = bound(
    { undo: command, getCustomProperties: command, coreSaveMap: command },
    { isOpen: false },
  );
  expect([
    closed.call('undo'),
    closed.call('getCustomProperties'),
    closed.call('coreSaveMap', 'true'),
  ]).toEqual([undefined, [], null]);
  expect(command).not.toHaveBeenCalled();
});
