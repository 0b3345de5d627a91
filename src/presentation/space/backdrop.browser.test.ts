/*
 * Runs the camera backdrop in a browser, with the stream of a canvas in place of a device camera.
 * One test follows the backdrop's own screen from black to lit, placed and removed; the other lets
 * elements of the page take over video, frames and error text. Both poll, since the stream arrives
 * and plays some time after `init1`.
 */
import { type Mesh, type MeshBasicMaterial, PerspectiveCamera, type PlaneGeometry, Scene } from 'three';
import { afterEach, expect, test, vi } from 'vitest';
import { CameraBackdrop } from './backdrop.ts';

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

function openRoom(): MediaStream {
  const room = document.createElement('canvas');
  room.getContext('2d')?.fillRect(0, 0, room.width, room.height);
  return room.captureStream();
}

test('the picture of the device camera fills the view of any scene, until it is turned off', async () => {
  const stream = openRoom();
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  const warn = vi.fn();
  const backdrop = new CameraBackdrop({ isMobile: true, warn });
  const scene = new Scene();
  // At 90 degrees, the view at distance 40,000 is 2 × 40,000 × tan 45° = 80,000 high, and with
  // aspect 2 it is 160,000 wide.
  const camera = new PerspectiveCamera(90, 2);
  camera.position.set(0, 0, 800);

  backdrop.init1();
  backdrop.init2();
  backdrop.prepare(scene);
  const screen = scene.children[0] as Mesh<PlaneGeometry, MeshBasicMaterial>;
  expect(screen.material.color.getHexString()).toBe('000000');
  // Each poll has to render, because only `render` turns the colour white, once the video has
  // enough data.
  const seen = () => {
    backdrop.render();
    return screen.material.color.getHexString();
  };
  await expect.poll(seen).toBe('ffffff');
  backdrop.update(camera);
  expect(screen.position.toArray()).toEqual([0, 0, 800 - 40_000]);
  // The picture has the proportions of the view, 2 to 1, so it fills exactly that.
  expect([screen.scale.x, screen.scale.y].map(Math.round)).toEqual([160_000, 80_000]);

  backdrop.remove();
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended']);
  expect(scene.children).toEqual([]);
  expect(warn).not.toHaveBeenCalled();
});

test('the page of a host may have elements of its own for the stream, its frames and what goes wrong', async () => {
  document.body.innerHTML = `
    <video id="monitor"></video><canvas id="videoImage" width="40" height="30"></canvas><p id="errorMessage"></p>`;
  const [video, frames, problem] = document.body.children as unknown as [
    HTMLVideoElement,
    HTMLCanvasElement,
    HTMLElement,
  ];
  const stream = openRoom();
  const camera = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  const warn = vi.fn();
  const backdrop = new CameraBackdrop({ isMobile: false, warn });
  backdrop.init1();
  backdrop.init2();
  await expect.poll(() => video.srcObject).toBe(stream);
  const lastPixel = () => {
    backdrop.render();
    // Pixel 39, 29 is the last of 40 by 30, so it is filled only if the frame is stretched over
    // the whole canvas.
    return [...(frames.getContext('2d')?.getImageData(39, 29, 1, 1).data ?? [])];
  };
  // An untouched canvas is transparent, so alpha 255 proves that a frame was drawn.
  await expect.poll(lastPixel).toEqual([0, 0, 0, 255]);

  camera.mockRejectedValue(new DOMException('', 'NotAllowedError'));
  backdrop.init1();
  await expect.poll(() => problem.textContent).toBe('User denied access to use camera.');
  expect(warn).not.toHaveBeenCalled();
  backdrop.remove();
});
