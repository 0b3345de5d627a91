import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../styles/page.css';
import { setStyleVariables } from '../appearance.ts';
import { showConnectionTrouble } from '../toolbar/collaborators.ts';
import { showBriefMessage, showMessage } from './messages.ts';

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('what a step has done can be read for eight seconds, also when an earlier one did the same', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="map_news"></div>';
  const shown = () => document.querySelector('#map_news p')?.textContent;
  for (const step of ['Undone', 'Redone', 'Undone']) {
    showBriefMessage(step);
    vi.advanceTimersByTime(3000);
  }
  vi.advanceTimersByTime(4000);
  expect(shown()).toBe('Undone');
  vi.advanceTimersByTime(2000);
  expect(shown()).toBeUndefined();
});

test('two steps with the same text show one message', () => {
  document.body.innerHTML = '<div id="map_news"></div>';
  showBriefMessage('It stays');
  const note = document.querySelector('.note');
  showBriefMessage('It stays');
  expect(document.querySelector('.note')).toBe(note);
});

test('the last of many messages can be read at once', () => {
  document.body.innerHTML = '<div class="notes_beside"><div id="map_news"></div></div>';
  for (let i = 0; i < 20; i++) showMessage(`Two people have changed the same text at once, ${i}`);
  const room = document.querySelector('.notes_beside')?.getBoundingClientRect();
  const last = document.querySelector('.note:last-child')?.getBoundingClientRect();
  // Browsers scroll by whole pixels.
  expect(last?.bottom).toBeLessThan((room?.bottom ?? 0) + 1);
});

test('an open panel does not cover a new message until it could be read', () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<div class="panel" style="inset: 0"></div>
    <div class="notes_beside"><div id="map_news"></div></div>`;
  showMessage('Somebody else has changed the same text');
  const note = document.querySelector('.note');
  for (const motion of note?.getAnimations() ?? []) motion.finish();
  const onTop = () => {
    const { x = 0, y = 0 } = note?.getBoundingClientRect() ?? {};
    return document.elementFromPoint(x + 20, y + 20)?.closest('.note, .panel');
  };
  expect(onTop()).toBe(note);
  vi.advanceTimersByTime(8000);
  expect(onTop()?.className).toBe('panel');
});

test('on a phone, messages that stay become small at the lower edge, and a press shows one as a whole', async () => {
  await page.viewport(390, 844);
  vi.useFakeTimers();
  setStyleVariables(document.documentElement);
  document.body.innerHTML =
    '<div class="notes_beside"><div id="working_alone"></div><div id="map_news"></div></div>';
  showConnectionTrouble(true);
  for (const words of ['Zoo', 'Bus'])
    showMessage(`Somebody else has changed the same text. You had written: ${words}`);
  vi.advanceTimersByTime(8000);
  const notes = [...document.querySelectorAll<HTMLElement>('.note')];
  const places = notes.map((note) => note.getBoundingClientRect());
  expect(places).toHaveLength(3);
  expect(Math.min(...places.map(({ top }) => top))).toBeGreaterThan(844 - 150);
  // The tools to zoom stand there.
  expect(Math.max(...places.map(({ right }) => right))).toBeLessThan(390 - 3 * 44);
  notes[2]?.click();
  expect(notes[2]?.offsetHeight).toBeGreaterThan(1.5 * (places[2]?.height ?? Number.NaN));
});

test.each([
  [320, 568],
  [375, 667],
  [667, 375],
])('messages cover no tools of a small phone, %d by %d', async (width, height) => {
  await page.viewport(width, height);
  setStyleVariables(document.documentElement);
  const tools = (count: number) => '<button class="tool"></button>'.repeat(count);
  document.body.innerHTML = `<div class="rail"><div class="tools">${tools(10)}</div></div>
    <div class="notes_beside"><div id="working_alone"></div><div id="map_news"></div></div>
    <div id="zoom_menu" class="group bottom">${tools(3)}</div>`;
  showConnectionTrouble(true);
  for (const words of ['The old barn by the lake', 'Bus'])
    showMessage(
      `Somebody else has changed the same text as you, and theirs stays. You had written: ${words}`,
    );
  const boxesOf = (name: string) =>
    Array.from(document.querySelectorAll(name), (element) => element.getBoundingClientRect());
  const [notes, rails] = [boxesOf('.notes_beside'), boxesOf('.rail, .group')];
  const covered = rails.filter((rail) =>
    notes.some(
      (note) =>
        note.left < rail.right && note.right > rail.left && note.top < rail.bottom && note.bottom > rail.top,
    ),
  );
  expect(covered).toEqual([]);
  // Wide enough to be read.
  expect(notes[0]?.width).toBeGreaterThan(200);
});
