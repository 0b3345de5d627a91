/*
 * Drives the 3D control states from input to camera, with frames that run only for the
 * milliseconds a test asks for. `openSpace` enters the state for a steering name and gives it a
 * real camera, but a stage and a space that mostly write to one log. Keys, wheel and gestures wake
 * the loop, the frames move the camera, and the tests read its place or the order of the log. An
 * unknown name runs through the shared tests as well, because it falls back to the free camera.
 */
import { PerspectiveCamera } from 'three';
import { describe, expect, it, vi } from 'vitest';
import { fakeLoop } from '../../animation/testing/fakeFrames.ts';
import type { KeyName } from '../../interaction/input/keyNames.ts';
import { WheelArgs } from '../../interaction/machine/events.ts';
import { createHands } from '../../interaction/machine/testing/hands.ts';
import { START } from './cameras/camera.ts';
import { idleState3D } from './idleStates3D.ts';
import type { Space } from './space.ts';
import type { Stage } from './stage.ts';

// Node has no window; this one only passes on how the device is held.
vi.stubGlobal('window', new EventTarget());

function openSpace(steering: string) {
  const log: string[] = [];
  const { loop, frames } = fakeLoop({ draw: () => log.push('draw') });
  const camera = new PerspectiveCamera();
  // A new camera stands at the origin, while the state takes START as the user's last place; both
  // must agree before the first frame.
  camera.position.copy(START.position);
  const stage = {
    camera,
    loop,
    isFlying: false,
    isLive: false,
    // The wake callback passed to `show` is ignored, and `isLive` is false, so no frame updates
    // the camera before some input.
    show: () => log.push('shown'),
    hide: () => log.push('hidden'),
  };
  const ui = { show3Dmenus: () => log.push('menus'), onBackendEvent: (name: string) => log.push(name) };
  const space = { parts: { ui }, play: () => log.push('play') };
  const hands = createHands();
  // The state uses no more of `space` and `stage` than this.
  hands.machine.setState(idleState3D(steering, space as unknown as Space, stage as unknown as Stage));
  // The down event only wakes the loop and counts for one frame; the held set makes the later
  // frames push on. The 2000 ms after release let a glide run out.
  const hold = (key: KeyName & ('w' | 's' | 'left'), milliseconds: number) => {
    hands.held.add(key);
    hands.key(`kb_${key}_down`);
    frames.run(milliseconds);
    hands.held.delete(key);
    frames.run(2000);
  };
  const turnWheel = (notches: number, sideways = 0) => {
    const event = new Event('wheel') as MouseEvent;
    hands.machine.process('wheel', new WheelArgs(event, 1, sideways, notches));
    frames.run(2000);
  };
  return { ...hands, log, camera, stage, frames3D: frames, hold, turnWheel };
}

describe.each(['fly', 'free', 'motion', 'whatever'])('steering by "%s"', (steering) => {
  it('comes nearer by the wheel, and by fingers that spread', () => {
    const { camera, gesture, frames3D, turnWheel } = openSpace(steering);
    turnWheel(2);
    expect(camera.position.z).toBeCloseTo(780, 0);
    turnWheel(2, 1);
    expect(camera.position.z).toBeCloseTo(780, 0);
    // The touch sets the spread back to 1. From 780, the first pinch asks for 780 * (1 - 1 / 1.5)
    // = 260 units, the second for (780 - 260) * (1 - 1.5 / 2) = 130. Together that is 390, half
    // the distance for twice the spread.
    gesture('touch');
    gesture('pinch', 0, 0, { scale: 1.5 });
    gesture('pinch', 0, 0, { scale: 2 });
    frames3D.run(2000);
    expect(camera.position.z).toBeCloseTo(390, 0);
  });

  it('is left by End, but not with Shift', () => {
    const { key, keys, log } = openSpace(steering);
    keys.shift = true;
    key('kb_end');
    keys.shift = false;
    expect(log).toEqual(['shown']);
    key('kb_end');
    expect(log).toEqual(['shown', 'hidden']);
  });
});

it('moves while keys are held, and draws nothing once the camera rests', () => {
  const { camera, log, hold, frames3D } = openSpace('fly');
  // 20 pushes a second * 0.5 * 25 = 250 units, so the camera comes to about 550.
  hold('w', 500);
  expect(camera.position.z).toBeLessThan(600);
  hold('left', 200);
  expect(camera.rotation.y).toBeGreaterThan(0.1);
  // Empties the same array that the fakes write to; a new one would stay empty whatever is drawn.
  log.length = 0;
  frames3D.run(1000);
  expect(log).toEqual([]);
});

it('turns by the angle that a finger crosses, and tells the page once that one steers', () => {
  const { camera, gesture, frames3D, map, log } = openSpace('fly');
  const { height } = map.viewport.windowSize;
  // The top edge lies half the field of view above the middle and the bottom edge half below, so
  // the whole height crosses `camera.fov` degrees. Both drags add up before the first frame.
  gesture('touch', 100, 0);
  gesture('drag', 100, height / 2);
  gesture('drag', 100, height);
  frames3D.run(2000);
  expect((-camera.rotation.x * 180) / Math.PI).toBeCloseTo(camera.fov, 0);
  expect(log.filter((entry) => entry === 'onSteered3D')).toHaveLength(1);
});

it('turns from where each drag begins', () => {
  const { camera, gesture, frames3D } = openSpace('free');
  gesture('touch', 100, 0);
  gesture('drag', 100, 0);
  gesture('drag', 150, 0);
  frames3D.run(100);
  const turned = camera.rotation.y;
  expect(turned).toBeLessThan(0);
  // Without the new start from this touch, the next drag would count the way from 150 to 700.
  gesture('touch', 700, 0);
  gesture('drag', 700, 0);
  frames3D.run(100);
  expect(camera.rotation.y).toBe(turned);
});

it.each([
  ['fly', 800],
  ['free', 100],
])('leaves the camera to a flight, and goes on by "%s" from %i', (steering, z) => {
  const { camera, stage, log, key, hold, frames3D } = openSpace(steering);
  key('kb_p');
  expect(log.at(-1)).toBe('play');
  // `play` only logs here, so the flight is played by hand. Its frames drop the key but keep the
  // update registered, which lets the landing happen without new input.
  stage.isFlying = true;
  camera.position.z = 100;
  hold('w', 500);
  expect(camera.position.z).toBe(100);
  stage.isFlying = false;
  frames3D.run(100);
  expect(camera.position.z).toBe(z);
});

it('answers a key that was down for less than a frame', () => {
  const { camera, key, frames3D } = openSpace('fly');
  // The key is never in the held set, so one frame's push at 500 units a second must do; 5 units
  // take 10 ms.
  key('kb_w_down');
  frames3D.run(1000);
  expect(camera.position.z).toBeLessThan(795);
});

it('brings the page its menus back by a tap or Backspace', () => {
  const { gesture, key, log } = openSpace('motion');
  gesture('tap');
  key('kb_backspace');
  expect(log.slice(1)).toEqual(['menus', 'menus']);
});

it('looks where the device is turned, until it is left', () => {
  const { camera, key, frames3D } = openSpace('motion');
  const turn = (alpha: number) => {
    // A plain Event has no angles, so they are assigned to it. With gamma at -90 the pitch is 0
    // and alpha alone is the yaw.
    window.dispatchEvent(Object.assign(new Event('deviceorientation'), { alpha, beta: 0, gamma: -90 }));
    frames3D.run(100);
    return Math.round((camera.rotation.y * 180) / Math.PI);
  };
  expect(turn(30)).toBe(30);
  key('kb_end');
  // The listener is tied to the state's signal, so the 60 no longer arrives.
  expect(turn(60)).toBe(30);
});
