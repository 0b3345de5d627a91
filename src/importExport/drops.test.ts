import { beforeEach, expect, test } from 'vitest';
import { Point, type Size } from '../foundation/geometry/point.ts';
import { openShared, openWithHistory } from '../history/testing/openWithHistory.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import type { MindMap } from '../model/live/map.ts';
import { select } from '../model/live/testing/commands.ts';
import { coveredTopics } from '../model/live/testing/tidiness.ts';
import { ImageType } from '../model/properties/enums.ts';
import { type DropEvent, type Dropped, dropHandlers } from './drops.ts';
import { IMPORTED } from './formatTable.ts';

let opened = openWithHistory();
let activeMap: MindMap | null = null;
let told: string[] = [];
let isReady = true;
let ended = 0;
/** The size that the last new topic had when the view was moved to it. */
let sizeInSight: Size | undefined;
/** What happens at each upload, in this order. Without an entry, the service refuses the picture. */
let answers: ((() => void) | undefined)[] = [];

beforeEach(() => {
  opened = openWithHistory('C\n  A\nF');
  activeMap = opened.map;
  [told, isReady, ended, answers] = [[], true, 0, []];
});

let count = 0;
async function store() {
  const answer = answers.shift();
  answer?.();
  count += 1;
  const id = `aaaaaaaa-bbbb-4ccc-8ddd-${String(count).padStart(12, '0')}`;
  return answer ? { id, width: 400, height: 200 } : { reason: 'The disk is full.' };
}

const { onDroppedHandler, onDraggingHandler } = dropHandlers({
  activeMap: () => activeMap,
  isReady: () => isReady,
  pointOn: (_, { pageX, pageY }) => new Point(pageX, pageY),
  uploads: { postUrl: store, postBlob: store },
  showingNew(add) {
    add();
    sizeInSight = activeMap?.topics.at(-1)?.box.size;
  },
  endProgress: () => {
    ended += 1;
  },
  tell: (paragraphs) => told.push(...paragraphs),
});

const eventAt = ({ x, y }: { x: number; y: number }, type = 'drop') =>
  ({ type, pageX: x, pageY: y }) as DropEvent;

const FREE = { x: 2000, y: 1000 };

async function drop(place: { x: number; y: number }, ...all: Dropped[]): Promise<unknown> {
  const [first] = all;
  if (!first) return undefined;
  const answer = onDroppedHandler(first.kind, first.value, first.imageType, eventAt(place), all);
  await new Promise((resolve) => setTimeout(resolve, 0));
  opened.comeToRest();
  return answer;
}

const picture = (fileName: string): Dropped => ({
  kind: 'imageBlob',
  value: 'AAAA',
  imageType: ImageType.jpegImage,
  fileName,
});
const text = (value: string): Dropped => ({ kind: 'text', value, imageType: '' });
const news = () => opened.map.topics.slice(3);
const centerOf = (name: string) => opened.topic(name).box.center;

test('a text replaces that of the topic under it, or becomes a topic with its corner at the drop', async () => {
  await drop(centerOf('A'), text('new'));
  expect(opened.topic('A').text.getValue()).toBe('new');
  await drop(FREE, text('apart'));
  expect(news().map((topic) => topic.text.getValue())).toEqual(['apart']);
  expect(news()[0]?.box.position).toMatchObject(FREE);
  opened.stack.undo();
  opened.comeToRest();
  expect(news()).toEqual([]);
});

test('what was dropped beside topics stays there when others need more room', async () => {
  await drop(FREE, text('apart'));
  changeText(opened.topic('A'), 'a text that needs far more room than there is beside it');
  expect(news()[0]?.box.position).toMatchObject(FREE);
});

test('several pictures stand one below the other, in their order, and go with one undo', async () => {
  answers = [() => {}, () => {}, () => {}];
  await drop(FREE, picture('1.jpg'), picture('2.jpg'), picture('3.jpg'));
  const [first, second, third] = news().map(({ box }) => box.rect);
  expect(news().every(({ imageId }) => imageId.getValue().startsWith('aaaaaaaa'))).toBe(true);
  expect(first?.topLeft).toMatchObject(FREE);
  expect(second?.top).toBeGreaterThan(first?.bottom ?? 0);
  expect(third?.top).toBeGreaterThan(second?.bottom ?? 0);
  expect([told, ended]).toEqual([[], 1]);
  opened.stack.undo();
  opened.comeToRest();
  expect(news()).toEqual([]);
  expect(opened.stack.isAtStart).toBe(true);
});

test('a picture has its size before it is uploaded, so that all of it is brought into view', async () => {
  opened = openShared('C').mine;
  activeMap = opened.map;
  answers = [() => {}];
  await drop(FREE, picture('1.jpg'));
  expect(sizeInSight).toEqual(opened.map.floats[0]?.box.size);
});

test('a topic takes the first of several pictures, and the user is told', async () => {
  answers = [() => {}, () => {}];
  await drop(centerOf('A'), picture('1.jpg'), picture('2.jpg'));
  expect(opened.topic('A').imageId.getValue()).not.toBe('');
  expect(news()).toEqual([]);
  expect(told).toHaveLength(1);
});

test('files that cannot be shown become a name or an address, and never replace a text', async () => {
  await drop(centerOf('A'), { ...text('report.pdf'), fileName: 'report.pdf' });
  await drop(centerOf('A'), picture('lost.jpg'));
  expect(opened.topic('A').text.getValue()).toBe('A');
  expect(news().map((topic) => topic.text.getValue())).toEqual(['report.pdf', 'lost.jpg']);
  const under = opened.topic('A').box.rect;
  for (const { box } of news()) expect(box.rect.isIntersecting(under)).toBe(false);

  const address = 'https://a.example/b.png';
  await drop(centerOf('F'), { kind: 'image', value: address, imageType: ImageType.pngImage });
  expect(opened.topic('F').link.getValue()).toBe(address);
  expect(told).toHaveLength(3);
  // Of many notices, only the first ones are shown.
  told = [];
  await drop(FREE, ...Array.from({ length: 90 }, (_, i) => ({ ...text(`${i}`), fileName: `${i}.txt` })));
  expect([told.length, told.at(-1)]).toEqual([6, expect.stringContaining('85 other files')]);
});

test.each(['.ovmx', '.html', '.jsonl', ...IMPORTED.map(({ ending }) => ending)])(
  'a dropped file that ends with %s makes a hint that it can be opened',
  async (ending) => {
    const fileName = `Trip${ending}`;
    await drop(FREE, { ...text(fileName), fileName });
    expect(told).toEqual([expect.stringContaining('"Open" in the menu')]);
  },
);

test('a picture that is uploaded late changes nothing if its topic was deleted, or another map opened', async () => {
  answers = [
    () => {
      select(opened.map, 'A');
      deleteSelected(opened.map);
      opened.comeToRest();
    },
  ];
  await drop(centerOf('A'), picture('1.jpg'));
  expect(opened.map.topics).toHaveLength(3);

  const before = opened.map.topics.length;
  answers = [
    () => {
      activeMap = null;
    },
  ];
  await drop(FREE, picture('1.jpg'));
  expect(opened.map.topics).toHaveLength(before);
  expect(ended).toBe(2);
});

test('a map that is busy ignores the drop, and no message of progress stays', async () => {
  isReady = false;
  expect(await drop(FREE, picture('1.jpg'))).toBeUndefined();
  expect([news(), ended]).toEqual([[], 1]);
});

test('a kind that a host has made up adds nothing, and no message', async () => {
  await drop(FREE, { ...text('https://a.example/'), kind: 'video' as Dropped['kind'] });
  expect([news(), told]).toEqual([[], []]);
});

test('the mark is shown where the new topic will be, and hidden over topics and outside the map', () => {
  const { overlays } = opened.map;
  onDraggingHandler(eventAt(FREE, 'dragover'));
  expect(overlays.placeMark?.topLeft).toMatchObject(FREE);
  onDraggingHandler(eventAt(centerOf('A'), 'dragover'));
  expect(overlays.placeMark).toBeNull();
  onDraggingHandler(eventAt(FREE, 'dragover'));
  onDraggingHandler(eventAt(FREE, 'dragleave'));
  expect(overlays.placeMark).toBeNull();
});

test('what is dropped beside topics goes to the nearest place where it covers none', async () => {
  answers = [() => {}, () => {}];
  const { left, top } = opened.topic('A').box.rect;
  await drop({ x: left - 20, y: top - 30 }, picture('1.jpg'), picture('2.jpg'), text('a text'));
  expect(coveredTopics(opened.map)).toEqual([]);
  expect(news()[0]?.box.position.distanceTo(new Point(left, top))).toBeLessThan(400);
});
