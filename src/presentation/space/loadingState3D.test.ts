import { afterEach, expect, it, vi } from 'vitest';
import { createHands, RestingState } from '../../interaction/machine/testing/hands.ts';
import type { ConstraintWarning } from '../../ui/hooks.ts';
import { LoadingState3D } from './loadingState3D.ts';
import { Space, type SpaceParts } from './space.ts';

afterEach(() => vi.restoreAllMocks());

/** Enters the loading state on a page that logs its calls. */
function openSpace({ hasWebGL = true, isOnline = true } = {}) {
  const log: string[] = [];
  const hands = createHands();
  // The loading state uses no more of all that than this.
  const space = new Space({
    view: { map: hands.map, canvas3D: { getContext: () => (hasWebGL ? {} : null) } },
    frames: hands.loop,
    ui: {
      onProgressStarting: () => log.push('loading'),
      onProgressFinishing: () => log.push('loaded'),
      show3Dmenus: (goIn3D: boolean) => log.push(`menus ${goIn3D}`),
      showConstraintWarning: ({ message = [] }: ConstraintWarning) => log.push(...message),
    },
  } as unknown as SpaceParts);
  // Nothing is built here: the promise gives the function that the state calls with its steering,
  // or rejects as a lost connection would.
  vi.spyOn(space, 'load').mockImplementation(async () => {
    if (!isOnline) throw new Error('no connection');
    return (steering) => {
      log.push(`shown by ${steering}`);
      return new RestingState();
    };
  });
  hands.machine.setState(new LoadingState3D(space, 'fly'));
  const wait = async () => {
    hands.frames.run(100);
    // A timer fires only after pending promise callbacks, so the steps that follow the load have
    // run by then.
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { ...hands, log, wait };
}

it('ends the progress once the scene is shown, with the map at rest', async () => {
  const { log, loop, wait } = openSpace();
  await wait();
  expect(log).toEqual(['loading', 'menus true', 'shown by fly', 'loaded']);
  expect(loop.isRunning).toBe(false);
});

it('brings the map back at once when it is left, and is not heard of again', async () => {
  const { log, loop, machine, wait } = openSpace();
  // The load still resolves later, but the aborted signal ends it before the scene is shown, so
  // "shown by" is absent.
  machine.goIdle();
  await wait();
  expect(log).toEqual(['loading', 'menus true', 'loaded', 'menus false']);
  expect(loop.isRunning).toBe(true);
});

it('shows the map again, with a message, when something is missing', async () => {
  const back = ['loading', 'menus true', 'loaded', 'menus false'];
  vi.spyOn(console, 'error').mockReturnValue();
  const offline = openSpace({ isOnline: false });
  await offline.wait();
  expect(offline.log).toEqual([...back, expect.stringContaining('connection')]);
  expect(offline.loop.isRunning).toBe(true);
  // No wait is needed, as the context is asked for on entry, before anything asynchronous.
  const { log } = openSpace({ hasWebGL: false });
  expect(log).toEqual([...back, expect.stringContaining('WebGL')]);
});
