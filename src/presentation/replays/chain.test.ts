/*
 * Runs a chain of two steps of 100 ms on a real animation slot, and notes in `told` the order in
 * which steps and chain end.
 */
import { expect, test } from 'vitest';
import { AnimationSlot } from '../../animation/animationSlot.ts';
import { type ChainStep, runChain } from './chain.ts';

function play() {
  const slot = new AnimationSlot({
    changed: () => {},
    isResting: () => false,
    attempt: (work) => {
      work();
      return true;
    },
  });
  const told: string[] = [];
  const step = (name: string): ChainStep => ({
    duration: 100,
    frame: () => {},
    end: () => told.push(name),
  });
  const chain = runChain(slot, [step('one'), step('two')], (how) => told.push(how));
  return { slot, told, chain };
}

test('steps run one after the other, and the end is told once', () => {
  const { slot, told, chain } = play();
  // Six frames of 60 ms outlast both steps, so the `stop` that follows finds nothing running and
  // must not tell a second end.
  for (let frame = 0; frame < 6; frame++) slot.step(60);
  chain.stop();
  expect(told).toEqual(['one', 'two', 'finished']);
});

test.each([
  ['stopped', ({ chain }: ReturnType<typeof play>) => chain.stop()],
  ['displaced', ({ slot }: ReturnType<typeof play>) => slot.start({ duration: 1, frame() {}, end() {} })],
])('a chain that is %s leaves its step on its end state and runs no further one', (how, cut) => {
  const played = play();
  cut(played);
  // The first step still applies its end state, while `two` never begins.
  expect(played.told).toEqual(['one', how]);
  expect(played.chain.isRunning).toBe(false);
});
