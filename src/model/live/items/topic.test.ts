import { expect, onTestFinished, test, vi } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { cellOf } from '../../properties/cell.ts';
import { TopicType } from '../../properties/enums.ts';
import { NO_PROPERTY_ID } from '../../properties/fieldKinds.ts';
import { TOPIC_FIELDS } from '../../properties/fields.ts';
import { fullMap, idOf } from '../../records/testing/fullMap.ts';
import { BackgroundImage } from '../pictures/resources.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { Boundary } from './boundary.ts';
import { TextNode } from './textParts.ts';
import { Topic } from './topic.ts';

test('a topic gives back the record that it was made from', () => {
  const { topic } = openTestMap(fullMap());
  const stored = fullMap().topics.find(({ guid }) => guid === idOf('B'));
  const place = { posReal: '120,-40', posDesired: '120,-40', freeDesired: '120,-40' };
  expect(topic('B').toRecord()).toEqual({
    ...stored,
    _index: 0,
    ...place,
    visible: true,
    boundaryIds: [idOf('boundary')],
  });
});

test('a record holds only what was set, with a font and a note all the same', () => {
  const { map, topic } = openTestMap('C');
  const made = new Topic(map, { topicType: TopicType.topicElement }, topic('C'));
  made.box.setPosition(new Point(120.7, -0.5));
  const record = made.toRecord();
  expect(record).toMatchObject({
    guid: made.id,
    refId: idOf('C'),
    _level: 1,
    layout: 11,
    posReal: '120,0',
  });
  expect(Object.keys(record)).not.toContain('fillColor');
  expect([Object.keys(record.font ?? {}), Object.keys(record.note ?? {})]).toEqual([
    ['guid'],
    ['guid', 'font'],
  ]);
  expect(made.toRecord()).toEqual(record);
  made.font.bold.setValue(true);
  made.note.html.setValue('<b>!</b>');
  expect(made.toRecord()).toMatchObject({
    font: { ...record.font, bold: true },
    note: { ...record.note, html: '<b>!</b>' },
  });
});

test('a callout on a line stores how far it is from there', () => {
  const { map, topic } = openTestMap('C');
  const boundary = new Boundary(map, [topic('C')]);
  const callout = new Topic(map, { posReal: '250,60', posDesired: '1,1' }, boundary);
  const { x, y } = boundary.getAnchor();
  expect(callout.toRecord()).toMatchObject({
    posReal: '250,60',
    posDesired: new Point(250 - x, 60 - y).toString(),
  });
});

test('old notes of plain text become rich ones', () => {
  const stored = mapOf('C');
  Object.assign(stored.topics[0] ?? {}, { note: { text: '<b>bold</b>' } });
  const { topic } = openTestMap(stored);
  expect(topic('C').note.html.getValue()).toBe('<b>bold</b>');
  expect(topic('C').toRecord().note).toMatchObject({ html: '<b>bold</b>' });
  expect(topic('C').toRecord().note).not.toHaveProperty('text');
});

test('a picture that loads late only shows on topics that still have it', async () => {
  const { map, topic, pictures } = openTestMap(fullMap());
  const [A, B] = [topic('A'), topic('B')];
  expect(A.image).toBeNull();
  B.imageId.setValue(idOf('another'));
  await pictures.arrive();
  expect([A.image, B.image]).toEqual([map.mapImages.imagesById.get(idOf('picture')), null]);
  expect(A.icons.map(({ id, picture }) => [id, picture !== undefined])).toEqual([
    [idOf('number 1'), true],
    [idOf('loose icon'), true],
  ]);
});

test('changes of font and note are recorded for the topic', () => {
  const { map, topic, stack, ui } = openTestMap('C');
  const C = topic('C');
  const { width } = C.box.size;
  map.stack.begin(1013);
  C.font.size.editValue(40);
  C.note.html.editValue('<p>note</p>');
  expect(stack.last?.actions).toMatchObject([
    { item: C, property: { kind: 1013, value: '40' } },
    { item: C, property: { kind: 1019 } },
  ]);
  expect(C.box.size.width).toBeGreaterThan(width + 16);
  C.link.editValue('https://example.org');
  C.link.editValue('https://example.org');
  expect(ui.events).toEqual([{ name: 'onChangedLinks', value: 'https://example.org' }]);
});

const EDITED = Object.entries(TOPIC_FIELDS).filter(([, { id }]) => id !== NO_PROPERTY_ID);

test.each(EDITED)('a topic has its new size at once when its %s changes', async (name) => {
  const { topic, pictures } = openTestMap(fullMap());
  await pictures.arrive();
  const { box } = topic('A');
  const measured = () => {
    const { outline, ...parts } = box.measures;
    return [outline.size, parts];
  };
  const cell = cellOf(topic('A'), name);
  const values = { number: [2, 3], boolean: [true, false], string: ['', '40,400'] };
  for (const value of values[typeof cell?.getValue() as keyof typeof values]) {
    measured();
    cell?.setValue(value);
    const atOnce = measured();
    box.invalidateMeasures();
    expect(atOnce, 'CHANGES_SIZE lacks the field').toEqual(measured());
  }
});

test('a text that is handed to another item is recorded there, with its font', () => {
  const { map, topic, stack } = openTestMap('C\n  A');
  const [C, A] = [topic('C'), topic('A')];
  const node = new TextNode(map, C, undefined, false);
  node.recordOwner = A;
  map.stack.begin(1001);
  node.text.editValue('text');
  node.font.size.editValue(40);
  expect(stack.last?.actions).toMatchObject([
    { item: A, property: { kind: 1001 } },
    { item: A, property: { kind: 1013 } },
  ]);
});

test('boundaries follow the colours of their first topic', () => {
  const { map, topic } = openTestMap('C\n  A');
  const [follows, own] = [new Boundary(map, [topic('A')]), new Boundary(map, [topic('A')])];
  own.lineColor.setValue('0x111111');
  expect(follows.lineColor.getValue()).not.toBe('0x00ff00');
  topic('A').lineColor.setValue('0x00ff00');
  expect([follows, own].map(({ lineColor }) => lineColor.getValue())).toEqual(['0x00ff00', '0x111111']);
});

test('an automatic text colour changes where it could not be read on a background that the user chose', () => {
  const { map, topic } = openTestMap('C\n  A\n    B');
  const { fillColor, fontColor } = topic('C');
  const shownOn = (fill: string) => {
    fillColor.setValue(fill);
    return topic('C').shownFontColor;
  };
  const own = fontColor.getValue();
  expect([shownOn('0xffffff'), shownOn('0x102040'), shownOn('0x10204000')]).toEqual([own, '0xffffff', own]);
  fontColor.setValue('0x112244');
  expect(shownOn('0x102040')).toBe('0x112244');

  const B = topic('B');
  B.fillColor.setValue('0xffffff00');
  const dark = B.shownFontColor;
  map.bgColor.setValue('0x102040');
  expect(B.shownFontColor).toBe('0xffffff');
  map.bgColor.setValue('0xffffff');
  map.backgroundImage = new BackgroundImage(map, { guid: Guid.create() });
  expect(B.shownFontColor).toBe(dark);
  // `fakePorts` reports a dark colour for every picture.
  map.backgroundImage.picture = { naturalWidth: 10, naturalHeight: 10 };
  expect(B.shownFontColor).toBe('0xffffff');
  // A boundary around A also lies behind A's subtopic B.
  new Boundary(map, [topic('A')]).fillColor.setValue('0xffffff');
  expect(B.shownFontColor).toBe(dark);
});

test("another user's change is shown for five seconds, and longer on a selected topic", () => {
  const { topic, frames } = openTestMap('C');
  const C = topic('C');
  C.lastUser = 'Ada';
  C.showNotice('text');
  expect(C.showsNotice).toBe(true);
  frames.run(5100);
  expect(C.showsNotice).toBe(false);
  C.isSelected = true;
  expect(C.showsNotice).toBe(true);
});

test('the notices of one change end together, and then the map is drawn without them', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { map } = openTestMap('C\n  A\n  B');
  for (const topic of map.topics) topic.showNotice('text');
  await Promise.resolve();
  expect(vi.getTimerCount()).toBe(1);
  map.journal.takeLatest();
  vi.advanceTimersByTime(5000);
  expect(map.journal.takeLatest()?.flatMap(({ boxes }) => [...boxes.keys()])).toEqual(map.topics);
});
