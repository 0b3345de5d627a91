import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { openShared, openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../../model/live/commands/fold.ts';
import { addIcon } from '../../model/live/commands/icons.ts';
import { clearSlides, recordSlide } from '../../model/live/items/presentations.ts';
import { selectionAdd, selectOnly } from '../../model/live/selection.ts';
import { slideWords } from './changeWords.ts';
import { nameOf } from './itemWords.ts';
import { Speaker } from './speaker.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function listen(outline: string, opened = openWithHistory(outline)) {
  const said: string[] = [];
  const speaker = new Speaker((text) => said.push(text));
  speaker.follow(opened.map);
  const after = (work: () => void) => {
    vi.advanceTimersByTime(200);
    said.length = 0;
    work();
    vi.advanceTimersByTime(200);
    return said;
  };
  return { ...opened, after };
}

it('tells what is selected and where it stands, once for each change', () => {
  const { map, topic, after } = listen('Garden\n  Soil\n    Worms\n  Seeds\n    (Note)\nShed');
  const relationship = createRelationship(map, topic('Soil'), topic('Seeds'));
  const boundary = createBoundary(map, [topic('Soil')]);
  const toldOf = (item: typeof relationship | typeof boundary | ReturnType<typeof topic>) =>
    after(() => selectOnly(map, item)).join('|');
  expect(toldOf(topic('Soil'))).toBe('Soil, under Garden, 1 of 2');
  expect(toldOf(topic('Soil'))).toBe('');
  expect(toldOf(topic('Note'))).toBe('Note, callout of Seeds, 1 of 1');
  expect(toldOf(topic('Garden'))).toBe('Garden, central topic');
  expect(toldOf(relationship)).toBe('Relationship from Soil to Seeds');
  expect(toldOf(boundary)).toBe('Boundary around Soil');
  expect(after(() => selectionAdd(map, topic('Shed')))).toEqual([
    '2 selected, the last one: Shed, floating topic, 2 of 2',
  ]);
  expect(toldOf(null)).toBe('Nothing selected');
  boundary?.delete();
  expect(nameOf(boundary), 'when others have taken it away').toBe('Boundary');
});

it('tells of the next topic also when the same can be said of it', () => {
  const { map, topic, after } = listen('Garden\n  A\n    One\n  B\n    Two');
  for (const name of ['One', 'Two']) topic(name).text.setValue('Idea');
  for (const name of ['A', 'B']) topic(name).text.setValue('Soil');
  for (const name of ['One', 'Two'])
    expect(after(() => selectOnly(map, topic(name)))).toEqual(['Idea, under Soil, 1 of 1']);
});

it('tells what the icons of a topic show, or that there are some if their words cannot be loaded', async () => {
  const { map, topic, after } = listen('Garden\n  Soil');
  const yellowFlag = Guid.from(map.ports.library.getGroupedIcons()[1]?.items[3]?.value ?? '');
  const toldAfter = async (work: () => void) => {
    const said = after(work);
    await vi.dynamicImportSettled();
    return said.at(-1);
  };
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  vi.doMock('../../model/records/pictureWords.ts', () => Promise.reject(new Error('No line')));
  const withIcon = await toldAfter(() => {
    selectOnly(map, topic('Soil'));
    addIcon(map, yellowFlag);
  });
  expect(withIcon).toMatch(/Soil, under Garden, 1 of 1, icon$/);
  vi.doUnmock('../../model/records/pictureWords.ts');
  after(() => selectOnly(map, null));
  expect(await toldAfter(() => selectOnly(map, topic('Soil')))).toMatch(/1 of 1, yellow flag$/);
});

it('tells what a command did, and what undo has brought back', () => {
  const { map, topic, stack, after } = listen('Garden\n  Soil\n    Worms\n    Moles\n  Seeds');
  after(() => selectOnly(map, topic('Soil')));
  expect(after(() => toggleFolded(topic('Soil')))).toEqual([
    'Folded, 2 topics. Soil, under Garden, 1 of 2, folded',
  ]);
  expect(after(() => deleteSelected(map))).toEqual(['Deleted, 3 topics. Nothing selected']);
  expect(after(() => stack.undo())[0]).toMatch(/^Restored, 3 topics/);
});

it('tells what others add, all at once, and nobody of their own steps', () => {
  vi.stubGlobal('orvella', { global_CollaborationOngoing: true });
  const { mine, theirs } = openShared('Garden\n  Soil\n  Seeds');
  const { map, topic, after } = listen('', mine);
  after(() => selectOnly(map, topic('Soil')));
  const toldAfter = (work: () => void) =>
    after(() => {
      work();
      vi.advanceTimersByTime(5000);
    }).join('|');
  expect(
    toldAfter(() => {
      for (const name of ['Garden', 'Seeds']) createSubtopic(theirs.topic(name));
    }),
  ).toBe('theirs has added 2 topics');
  expect(toldAfter(() => changeText(theirs.topic('Soil'), 'Earth'))).toMatch(/last changed by theirs: text$/);
  expect(toldAfter(() => changeText(topic('Soil'), 'Loam'))).toMatch(/Loam, under Garden, 1 of 3$/);
  vi.unstubAllGlobals();
});

it('tells everybody of recorded views that come and go by undo, as the map shows nothing of it', () => {
  const { map, stack } = openWithHistory('Garden');
  const told: string[] = [];
  map.journal.onChange((changes) => told.push(slideWords(changes, map)));
  for (const record of [recordSlide, recordSlide, clearSlides]) record(map);
  for (const step of ['undo', 'undo', 'redo'] as const) stack[step]();
  expect(told).toEqual([
    ...['', '', ''],
    'Undone, views added. Recorded views: 2',
    'Undone, view removed. Recorded views: 1',
    'Redone, view added. Recorded views: 2',
  ]);
});
