/*
 * Runs `WebCloud` against a fake service, on a small map with a real undo stack. `open` builds
 * both, and records the requests in `sent` and the calls to the editor in `log`. A look-up makes
 * two requests: the first brings topics, which are merged at once, and the second brings their
 * places. All waiting goes through fake timers, so a test decides how far a run gets: `run` lets a
 * whole minute pass, while other tests stop between the two requests to undo, edit or close the
 * map.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { coveredTopics } from '../../model/live/testing/tidiness.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { writeOutline } from '../outlines/outline.ts';
import type { SpiderRequest } from './records.ts';
import { type GraphReply, WebCloud } from './webCloud.ts';

// Replies and idle time pass only when a test advances the clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The hash is what marks an edge as used when a later answer repeats it, so it must be the same
 * each time.
 */
const tie = (source: string, target: string) => ({
  ...{ source, target, hash: `${source}-${target}`, direction: 'none' },
});

const PICTURE = idOf('picture');
const image = (width: number) => ({ _ov_image: { image_id: PICTURE, image_type: 1, width, height: 10 } });

/** An answer in which "c" is topic C. It adds three new topics below C, and a floating one. */
const FOUND = {
  nodes: [
    {
      id: idOf('C').toUpperCase(),
      ssid: 'c',
      label: 'other',
      summary: 'a < b',
      uris: ['c.org'],
      extra: [1],
      ...image(5),
    },
    { id: 'x', ssid: 'x', label: 'X', category: 'Thing', group: 'g' },
    { id: 'x1', ssid: 'x1', label: 'X1' },
    { id: 'y', ssid: 'y', label: 'Y', group: 'g' },
    { id: 'f', ssid: 'f', label: 'Float' },
  ],
  edges: [
    tie('c', 'x'),
    tie('x', 'x1'),
    tie('x1', 'x'),
    tie('c', 'y'),
    tie('nobody', 'y'),
    { source: 'f', target: 'c', direction: 'source', hash: 'r', label: 'is' },
  ],
};
/**
 * The list names "x" twice, at 300 and at 1500. The first place has to win.
 */
const PLACES = {
  nodes: ['c', 'x', 'x1', 'y', 'f', 'x'].map((ssid, i) => ({ ssid, pos: { x: 300 * i, y: 0 } })),
};
/** The map with this answer, as an outline. The new topics are placed above A. */
const GROWN = ['C', '\tThing: X', '\t\tX1', '\tY', '\tA', '\t\tA1', 'F', 'Float', ''];

/**
 * `replies` is read anew at each request, so a test can change the returned object between runs. A
 * reply that is missing or undefined falls back to the usual one.
 */
function open(replies: { construct?: GraphReply; layout?: GraphReply } = {}, delay = 10) {
  // This makes five topics. The one in brackets counts among them, but shows up neither in the
  // outline nor in the requests.
  const opened = openWithHistory(mapOf('C\n  A\n    A1\n  (note)\nF'));
  const { map, stack } = opened;
  const sent: SpiderRequest[] = [];
  const log: unknown[] = [];
  // Arguments that are not strings are left out of the log.
  const say =
    (...words: string[]) =>
    (...more: unknown[]) =>
      void log.push([...words, ...more.filter((word) => typeof word === 'string')].join(' '));
  const answer = async (request: SpiderRequest, reply: GraphReply) => {
    sent.push(request);
    await new Promise((resolve) => setTimeout(resolve, delay));
    // A copy, so that nothing done to one answer can reach `FOUND` or `PLACES`, which the tests
    // share.
    return structuredClone(reply);
  };
  // An object around the map, so that a test can take the map away while a run is going on.
  const shown = { map: map as typeof map | null };
  const settings = { spiderOn: true, vivoOn: false, isAnonymousUser: true };
  const cloud = new WebCloud({
    settings,
    service: {
      construct: (request) => answer(request, replies.construct ?? { result: FOUND }),
      layout: (request) => answer(request, replies.layout ?? { result: PLACES }),
    },
    activeMap: () => shown.map,
    requestMetaData: () => ({ mapKey: '', anonymous: true }),
    beginProgress: say('begin'),
    endProgress: say('end'),
    block: say('block'),
    unblock: say('unblock'),
    centerView: async (_map, center) => void log.push(center ? 'look there' : 'look'),
    // One second stands for the pause in typing that automatic look-ups wait for.
    whenIdle: () => new Promise((resolve) => setTimeout(resolve, 1000)),
    tell: (paragraphs) => void log.push(paragraphs),
  });
  // Calls `start` before the first await, so the run is already going on when `run` returns its
  // promise. With a `start` that returns false, it just lets the time pass.
  const run = async (start = () => cloud.lookup()) => {
    const isStarted = start();
    await vi.advanceTimersByTimeAsync(60_000);
    opened.comeToRest();
    return isStarted;
  };
  // The text ends with a line break, hence the empty last entry in `GROWN`.
  const outline = () => writeOutline(map).split('\r\n');
  const undo = () => {
    stack.undo();
    opened.comeToRest();
  };
  return { ...opened, cloud, replies, sent, log, run, outline, undo, shown, settings };
}

test('topics that are found are added and placed, and one undo removes them', async () => {
  const { map, topic, stack, run, outline, undo, log, sent, cloud } = open();
  const before = outline();
  const first = run();
  // The first run is still waiting for its reply, so a second one is refused.
  expect(cloud.lookup()).toBe(false);
  expect(await first).toBe(true);
  expect(outline()).toEqual(GROWN);
  // "end lookup" comes twice, before the arranging and after it. The block lasts through both
  // requests.
  const arranging = ['begin layouting', 'look there', 'end lookup'];
  expect(log).toEqual(['begin lookup', 'block', 'end lookup', ...arranging, 'unblock']);

  const C = topic('C');
  expect(C.note.html.getValue()).toBe('<html><body>a &lt; b</body></html>');
  expect(C.link.getValue()).toBe('http://c.org');
  expect(C.imageId.getValue()).toBe(PICTURE);
  expect(map.boundaries.map(({ enclosed }) => enclosed.length)).toEqual([2]);
  // The edge goes from "f" to "c", but its direction is "source", so C becomes the first end.
  expect(map.relationships.map(({ ref1, textNode }) => [ref1 === C, textNode.text.getValue()])).toEqual([
    [true, 'is'],
  ]);
  const cornerOf = (text: string) => map.topics.find((each) => each.text.getValue() === text)?.box.position;
  expect(['C', 'Thing: X', 'Float'].map(cornerOf)).toEqual([0, 300, 1200].map((x) => new Point(x, 0)));

  const [lookup, layout] = sent;
  expect(lookup?.request_data).toMatchObject({
    ssid: null,
    details: 'full',
    state: { edges: [], size: null },
  });
  const labels = lookup?.request_data.state?.nodes.map((node) => Reflect.get(node, 'label'));
  expect(labels).toEqual(['C', 'A', 'A1', 'F']);
  const known = layout?.request_data.state;
  // The service gets its own record back, with its label "other" and the member `extra` that the
  // editor does not know. The position is null, which asks for a place.
  expect(known?.nodes[0]).toMatchObject({ id: idOf('C'), ssid: 'c', label: 'other', extra: [1], pos: null });
  // Of the six edges, "x1" to "x" is missing since it would close a circle, and "nobody" to "y"
  // since no node has that name. Three ties and the relationship remain.
  expect(known?.edges).toHaveLength(4);

  undo();
  expect(outline()).toEqual(before);
  // The moves have joined the step that added the topics, so nothing is left to undo.
  expect(stack.undoState.canUndo).toBe(false);
  // An undone answer no longer counts as known, so the same topics can come again.
  await run();
  expect(outline()).toEqual(GROWN);
});

test('topics make room where the service places new ones, in the same undo step', async () => {
  const { map, topic, run, undo, outline, replies } = open();
  const before = outline();
  const { x, y } = topic('A').box.position;
  // The places start close to A: "x" comes 90 to the right of it and 5 below, "x1" 180 and 10.
  const nodes = ['c', 'x', 'x1', 'y', 'f'].map((ssid, i) => ({ ssid, pos: { x: x + 90 * i, y: y + 5 * i } }));
  // Without "c", the service gives no place for C itself.
  replies.layout = { result: { nodes: nodes.slice(1) } };
  await run();
  expect(coveredTopics(map)).toEqual([]);
  undo();
  expect(outline()).toEqual(before);
  expect(topic('A').box.position.distanceTo(new Point(x, y))).toBeLessThan(1);
});

test('without places from the service, topics found for one on the left are placed further left', async () => {
  const nodes = [
    { id: idOf('A'), ssid: 'a' },
    { ssid: 'x', label: 'a text that is longer than the way to the middle' },
  ];
  // The layout request fails, so the topics keep the provisional places that they got when they
  // were merged.
  const found = { result: { nodes, edges: [tie('a', 'x')] } };
  const { topic, run } = open({ construct: found, layout: { reason: 'Gone.' } });
  const { box, children } = topic('A');
  box.setPosition(new Point(-200, 0));
  await run();
  expect(children.at(-1)?.box.rect.right).toBeLessThan(box.rect.left);
});

test('a second look-up adds nothing twice, nor what the user has deleted, and keeps what the user has made', async () => {
  const { map, topic, run, outline } = open();
  await run();
  const find = (text: string) => map.topics.find((each) => each.text.getValue() === text);
  select(map, find('Y') ?? 'C');
  deleteSelected(map);
  writeNote(map, 'mine', topic('C'));
  changeText(topic('C'), 'Renamed');
  topic('C').link.setValue('http://own.org;http://c.org;');
  await run();
  // The first answer is still in effect, so "y" counts as used although its topic is gone.
  const expected = GROWN.filter((line) => line !== '\tY');
  expect(outline()).toEqual(['Renamed', ...expected.slice(1)]);
  expect([map.relationships.length, map.boundaries.length]).toEqual([1, 1]);
  expect(topic('C').note.html.getValue()).toBe('mine');
  // The link from the answer is there once, now in front, and the user's own has stayed.
  expect(topic('C').link.getValue()).toBe('http://c.org;http://own.org;');
});

test('undo puts a topic back in its place that got another parent and a picture, which is still loading', async () => {
  const nodes = [
    { ssid: 'x', label: 'X' },
    { id: idOf('F'), ssid: 'f', ...image(5) },
  ];
  const reply = { result: { nodes, edges: [tie('x', 'f')] } };
  const { topic, pictures, run, undo } = open({ construct: reply, layout: { result: {} } });
  pictures.onDemand = true;
  // The middle is compared and not the corner, because the picture changes the size of F in the
  // same step.
  const before = String(topic('F').box.center);
  await run();
  expect(topic('F').parentTopic?.text.getValue()).toBe('X');
  undo();
  expect(String(topic('F').box.center)).toBe(before);
});

test('a topic that several nodes stand for is enclosed once', async () => {
  const nodes = ['a', 'b'].map((ssid) => ({ id: idOf('A'), ssid, group: 'g' }));
  const { map, topic, run } = open({ construct: { result: { nodes, edges: [] } } });
  await run();
  expect(map.boundaries.map(({ enclosed }) => enclosed)).toEqual([[topic('A')]]);
});

test('exploring goes on from selected topics that the service knows', async () => {
  const { map, cloud, run, sent } = open();
  select(map, 'C');
  // C is on the map, but no answer has named it yet, so there is nothing to explore from.
  expect(cloud.explore(1)).toBe(false);
  await run();
  select(map, 'A', 'C');
  const done = vi.fn();
  expect(await run(() => cloud.explore(2, done))).toBe(true);
  expect(done).toHaveBeenCalledOnce();
  // The first two requests were the look-up and its layout. A is selected too, but the service has
  // no identifier for it.
  expect(sent[2]).toMatchObject({
    request_type: 'Explore',
    request_data: { ssid: ['c'], details: 'medium' },
  });
});

test.each<[string, Parameters<typeof open>[0], string]>([
  ['no answer', { construct: { reason: 'Gone.' } }, 'Gone.'],
  [
    'an answer without a graph',
    { construct: { result: 'x' } },
    'The answer of the service could not be read.',
  ],
  ['no places', { layout: { reason: 'Gone.' } }, 'Gone.'],
])('%s ends the run, and says why', async (_, replies, reason) => {
  const { map, log, cloud, run, undo, stack, replies: next } = open(replies);
  const done = vi.fn();
  await run(() => cloud.lookup(done));
  expect(done).not.toHaveBeenCalled();
  // The progress message ends first, since it would cover the reason.
  expect(log.slice(-3)).toEqual(['end lookup', [expect.any(String), reason], 'unblock']);
  expect(coveredTopics(map)).toEqual([]);
  // If just the places are missing, the topics that were found stay on the map and have to be
  // undone. In the other cases there is no step.
  if (stack.undoState.canUndo) undo();
  expect(map.topics).toHaveLength(5);
  // Undefined brings the usual replies back. The next run must start, which shows that the failed
  // one has ended properly, and it adds four topics to the five.
  Object.assign(next, { construct: undefined, layout: undefined });
  expect(await run()).toBe(true);
  expect(map.topics).toHaveLength(9);
});

test('while places are awaited, an undo takes everything back, and another edit stays a step of its own', async () => {
  const undone = open({}, 5000);
  // The topics arrive after 5 seconds and the places after 10, so at 6 seconds the run is between
  // the two.
  undone.cloud.lookup();
  await vi.advanceTimersByTimeAsync(6000);
  expect(undone.map.topics).toHaveLength(9);
  undone.undo();
  await undone.run(() => false);
  expect(undone.map.topics).toHaveLength(5);
  // The late places must not make a step of their own, since a new step would discard the redo.
  expect(undone.stack.undoState.canRedo).toBe(true);

  const edited = open({}, 5000);
  edited.cloud.lookup();
  await vi.advanceTimersByTimeAsync(6000);
  changeText(edited.topic('F'), 'By a host');
  await edited.run(() => false);
  // There are three steps by now: the topics, the text, and the places, which could not join the
  // first step with the text on top of it. Each undo takes back one, so the text survives this
  // one.
  edited.undo();
  expect(edited.topic('F').text.getValue()).toBe('By a host');
  edited.undo();
  expect(edited.topic('F').text.getValue()).toBe('F');
  edited.undo();
  expect(edited.map.topics).toHaveLength(5);
});

test('a look-up ends when another map is opened, and its answer is dropped', async () => {
  const { map, cloud, log, shown, run } = open();
  cloud.lookup();
  shown.map = null;
  cloud.mapChanged();
  await run(() => false);
  // The message has a single paragraph here, while a failed request adds its reason as a second.
  expect(log).toEqual(['begin lookup', 'block', 'end lookup', [expect.any(String)], 'unblock']);
  expect(map.topics).toHaveLength(5);
});

test('the first text of a tree is looked up after a pause in typing, for people without an account', async () => {
  const { map, topic, cloud, sent, run, settings } = open();
  void cloud.tryAutomaticLookUp(topic('A'));
  settings.isAnonymousUser = false;
  void cloud.tryAutomaticLookUp(topic('C'));
  // Set back before any time has passed, so the call for C must have read the setting at once, or
  // a request would follow after the pause.
  settings.isAnonymousUser = true;
  await run(() => false);
  expect(sent).toEqual([]);
  void cloud.tryAutomaticLookUp(topic('C'));
  void cloud.tryAutomaticLookUp(topic('F'));
  select(map, 'F');
  // The new topic still has its default text when the look-up starts.
  createTopicForUser(map, NewTopicKind.sibling);
  // Still 100 ms short of the pause.
  await vi.advanceTimersByTimeAsync(900);
  expect(sent).toEqual([]);
  // C and F together cause one look-up. It sends C, A, A1 and F, and the layout request adds the
  // four topics found, which makes eight.
  await run(() => false);
  // Topics with a default text are not sent.
  expect(sent.map(({ request_data }) => request_data.state?.nodes.length)).toEqual([4, 8]);
});
