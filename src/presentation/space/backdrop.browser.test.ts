import { type Mesh, type MeshBasicMaterial, PerspectiveCamera, type PlaneGeometry, Scene } from 'three';
import { expect, test, vi } from 'vitest';
import { Backdrop } from './backdrop.ts';

test('the picture of the device camera fills the view of any scene, until it is turned off', async () => {
  const room = document.createElement('canvas');
  room.getContext('2d')?.fillRect(0, 0, room.width, room.height);
  const stream = room.captureStream();
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  const warn = vi.fn();
  const backdrop = new Backdrop({ isMobile: true, warn });
  const scene = new Scene();
  const camera = new PerspectiveCamera(90, 2);
  camera.position.set(0, 0, 800);

  backdrop.init1();
  backdrop.init2();
  backdrop.prepare(scene);
  const screen = scene.children[0] as Mesh<PlaneGeometry, MeshBasicMaterial>;
  expect(screen.material.color.getHexString()).toBe('000000');
  const seen = () => {
    backdrop.render();
    return screen.material.color.getHexString();
  };
  await expect.poll(seen).toBe('ffffff');
  backdrop.update(camera);
  expect(screen.position.toArray()).toEqual([0, 0, 800 - 40_000]);
  // The room is as wide as the canvas, which is as wide as the view.
  expect([screen.scale.x, screen.scale.y].map(Math.round)).toEqual([160_000, 80_000]);

  backdrop.remove();
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended']);
  expect(scene.children).toEqual([]);
  expect(warn).not.toHaveBeenCalled();
});
