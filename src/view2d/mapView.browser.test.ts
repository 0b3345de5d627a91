import { expect, it, vi } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { createSettings } from '../foundation/settings.ts';
import type { MindMap } from '../model/live/map.ts';
import { selectOnly } from '../model/live/selection.ts';
import { RecordingStack } from '../model/live/testing/fakePorts.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { BackgroundTransform } from '../model/properties/enums.ts';
import { MindMapView } from './mapView.ts';

function open(outline: string, freeArea: () => Rect | null = () => null) {
  const page = { resized: vi.fn(), freeArea };
  const canvas = document.createElement('canvas');
  const twins = document.createElement('div');
  const view = new MindMapView({ settings: createSettings(), canvas, ui: page, topicElements: twins });
  const opened = openTestMap(outline, {
    draw: () => view.draw(),
    partsFor: (map) => ({ stack: new RecordingStack(), viewport: view.viewportOf(map) }),
  });
  view.activate(opened.map);
  opened.frames.run(16);
  /** The colour of the map at a point of it. */
  const colorAt = (map: MindMap, point: Point) => {
    const { x, y } = view.viewportOf(map).pageFromMap(point).times(view.ratio);
    return [...(canvas.getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3).join();
  };
  return { ...opened, view, canvas, twins, page, colorAt };
}

it('keeps an element of the page for each topic', async () => {
  const { map, topic, view, frames, twins } = open('C\n  A\n  B');
  const shown = () => [...twins.children].map(({ className, textContent }) => `${className} ${textContent}`);
  await expect.poll(() => shown()).toEqual(['centraltopic C', 'topic A', 'topic B']);
  expect(twins.querySelector(`#topic${topic('C').sessionId}[ovguid="${topic('C').id}"] > h1`)).not.toBeNull();

  topic('A').text.setValue('Z');
  map.journal.record(0, 'edit', () => topic('B').delete());
  selectOnly(map, topic('A'));
  frames.run(16);
  await expect.poll(() => shown()).toEqual(['centraltopic C', 'topic Z']);
  const item = '[role=treeitem][aria-level="2"][aria-posinset="1"][aria-setsize="1"][aria-selected=true]';
  expect(twins.querySelector(item)?.textContent).toBe('Z');

  view.activate(openTestMap('D').map);
  view.draw();
  await expect.poll(() => shown()).toEqual(['centraltopic D']);
});

it('shows changes at once, also between movements of the view', () => {
  const { map, topic, view, frames, colorAt } = open('C');
  const { box, fillColor } = topic('C');
  const inside = box.position.plus(new Point(6, 6));
  const shown = () => {
    frames.run(16);
    return colorAt(map, inside);
  };
  fillColor.setValue('0xff0000ff');
  expect(shown()).toBe('255,0,0');
  for (const color of ['0x00ff00ff', '0x0000ffff']) {
    view.viewportOf(map).panMap(new Point(10, 5));
    shown();
    view.viewportOf(map).panMap(new Point(10, 5));
    shown();
    fillColor.setValue(color);
    view.viewportOf(map).panMap(new Point(10, 5));
    expect(shown()).toBe(color === '0x00ff00ff' ? '0,255,0' : '0,0,255');
  }
});

it('blends an undone colour, and ends that when another map is shown', () => {
  const { map, topic, view, frames, colorAt } = open('C');
  const { box, fillColor } = topic('C');
  const inside = box.position.plus(new Point(6, 6));
  fillColor.setValue('0xff0000ff');
  frames.run(16);
  const changeColor = () => map.journal.record(1009, 'undo', () => fillColor.setValue('0x0000ffff'));
  changeColor();
  frames.run(100);
  expect(['255,0,0', '0,0,255']).not.toContain(colorAt(map, inside));
  expect(fillColor.getValue()).toBe('0x0000ffff');
  view.activate(openTestMap('D').map);
  expect(view.displayOf(map).isAnimating).toBe(false);
  view.activate(map);
  frames.run(16);
  expect(colorAt(map, inside)).toBe('0,0,255');
});

it('follows the window, and draws the map again after that', () => {
  const { map, view, frames, canvas, page, colorAt } = open('C');
  map.bgColor.setValue('0x00ff00ff');
  canvas.width = 10;
  view.onResize();
  expect([canvas.width, canvas.style.width]).toEqual([innerWidth * view.ratio, `${innerWidth}px`]);
  expect(page.resized).toHaveBeenCalledOnce();
  expect(view.windowCenter).toEqual(new Point(canvas.width / 2, canvas.height / 2));
  frames.run(16);
  expect(colorAt(map, new Point(-100, -100))).toBe('0,255,0');
});

it('rests a picture with parallax behind the middle of a new map, also beside the tools of the page', async () => {
  const { map, frames, colorAt } = open('', () => new Rect(60, 0, innerWidth - 60, innerHeight));
  const dot = document.createElement('canvas');
  dot.width = dot.height = 8;
  dot.getContext('2d')?.fillRect(0, 0, 8, 8);
  const picture = new Image();
  picture.src = dot.toDataURL();
  await picture.decode();
  map.foregroundImage.picture = picture;
  map.fgImageTransform.setValue(BackgroundTransform.parallax);
  map.fgimageTransparency.setValue(0);
  map.needsRender();
  frames.run(16);
  expect(colorAt(map, new Point())).toBe('0,0,0');
});
