/*
 * Checks the flight through recorded places by running fake frames and reading the camera's x. The
 * camera starts at 0, so a round has three legs of 2000 ms: to 100, to 200 and back to 0. Flights
 * of one `openFlight` share a camera and an animation slot, which is how a newer one displaces an
 * older one.
 */
import { PerspectiveCamera } from 'three';
import { expect, it } from 'vitest';
import { fakeLoop } from '../../animation/testing/fakeFrames.ts';
import { Object3DFrame } from '../../foundation/geometry/frame3d.ts';
import { flyThrough } from './flightThroughPlaces.ts';

/** A flight over two places, at 100 and 200. */
function openFlight({ isLooping = false, glides = true } = {}) {
  const { loop, frames } = fakeLoop();
  const camera = new PerspectiveCamera();
  const placeAt = (x: number) => {
    const place = new PerspectiveCamera();
    place.position.x = x;
    return Object3DFrame.of(place);
  };
  const told: string[] = [];
  const fly = (name = 'flight') =>
    flyThrough([placeAt(100), placeAt(200)], Object3DFrame.of(camera), {
      slot: loop.animation,
      camera,
      glides,
      isLooping: () => isLooping,
      onFinished: () => told.push(name),
    });
  return { camera, frames, told, fly };
}

it('goes to every place in two seconds, and back to where it began', () => {
  const { camera, frames, told, fly } = openFlight();
  const flight = fly();
  const met = [1, 2, 3, 4].map(() => {
    frames.run(1008);
    return Math.round(camera.position.x);
  });
  // Half a leg eases to half the way, so the stops are near 50, 100, 150 and 200; rounding absorbs
  // the extra 8 ms.
  expect(met.map((x) => Math.round(x / 50))).toEqual([1, 2, 3, 4]);
  frames.run(2100);
  expect([camera.position.x, flight.isRunning, told]).toEqual([0, false, ['flight']]);
});

it('jumps from place to place for people who want less motion', () => {
  const { camera, frames, fly } = openFlight({ glides: false });
  fly();
  // A leg lasts as long without gliding, but only its end moves the camera: at 2100 ms to 100, at
  // 4200 ms to 200.
  const met = [1000, 1100, 1000, 1100].map((milliseconds) => {
    frames.run(milliseconds);
    return camera.position.x;
  });
  expect(met).toEqual([0, 100, 100, 200]);
});

it('ends at once where it is stopped, without a notice, also while it loops', () => {
  const { camera, frames, told, fly } = openFlight({ isLooping: true });
  const flight = fly();
  // One round takes 6000 ms, so this is midway from 100 to 200 in the second. Stopping puts the
  // camera at that leg's end.
  frames.run(9000);
  expect(flight.isRunning).toBe(true);
  flight.stop();
  expect([camera.position.x, flight.isRunning, told]).toEqual([200, false, []]);
});

it('leaves the camera to a newer flight', () => {
  const { frames, told, fly } = openFlight();
  const first = fly('first');
  frames.run(500);
  const second = fly('second');
  expect([first.isRunning, second.isRunning, told]).toEqual([false, true, []]);
  // The second flight needs its own full 6000 ms, counted from its start.
  frames.run(6200);
  expect(told).toEqual(['second']);
});
