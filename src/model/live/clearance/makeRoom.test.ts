import { expect, test } from 'vitest';
import { Guid } from '../../../foundation/guid.ts';
import { SeededRandom } from '../../../history/testing/draw.ts';
import { differences, stateOf } from '../../../history/testing/mapState.ts';
import { type MapWithHistory, openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { pictureLibraries } from '../../properties/library/libraries.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { copySelected } from '../clipboard/copyTree.ts';
import { paste } from '../clipboard/paste.ts';
import { changeText } from '../commands/changeText.ts';
import { createBoundary } from '../commands/createLines.ts';
import { createFloatingInMiddle, createTopicForUser } from '../commands/createTopics.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { toggleFolded } from '../commands/fold.ts';
import { reparentInPlace } from '../commands/reparent.ts';
import { changeTopicImage } from '../commands/topicImages.ts';
import * as formats from '../formats/formats.ts';
import { changeMapStyle } from '../formats/mapStyle.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { selectOnly } from '../selection.ts';
import { mapOf } from '../testing/outline.ts';
import {
  columnsIn,
  coveredTopics,
  crossedTexts,
  crowdedBranches,
  disorderedColumns,
  leaningSides,
} from '../testing/tidiness.ts';
import { makeRoom } from './makeRoom.ts';
import { Past } from './past.ts';

const { sibling, child, callout } = NewTopicKind;

const WORDS =
  'a trip to the old town where we eat grilled sardines at the river before ten in the morning'.split(' ');

/** A short text, or now and then one of several lines. */
function phrase(draw: SeededRandom): string {
  const most = draw.below(6) === 0 ? 20 : 4;
  return Array.from({ length: 1 + draw.below(most) }, () => draw.oneOf(WORDS)).join(' ');
}

/** Mostly goes on beside the last topic, as people do who write down what comes to their mind. */
function nextTopic(map: MindMap, draw: SeededRandom): Topic | null {
  const isShallow = ({ depth }: Topic) => depth < 5;
  if (draw.below(4) === 0) selectOnly(map, draw.oneOf(map.topics.filter(isShallow)) ?? null);
  const boundary = draw.below(30) === 0 && draw.oneOf(map.boundaries);
  if (boundary) {
    selectOnly(map, boundary);
    return createTopicForUser(map, callout);
  }
  const selected = map.lastSelectedTopic;
  if (!selected || draw.below(40) === 0) return createFloatingInMiddle(map);
  const { depth, callouts, isSubtopic } = selected;
  if (draw.below(12) === 0 && callouts.length < 2 && !selected.isCallout)
    return createTopicForUser(map, callout);
  return createTopicForUser(map, !isSubtopic || (depth < 4 && draw.below(3) === 0) ? child : sibling);
}

/** Types a map, and calls `afterEach` after each topic. */
function typeMap(
  { map, topic, comeToRest }: MapWithHistory,
  draw: SeededRandom,
  afterEach: () => void = () => {},
): void {
  selectOnly(map, topic('C'));
  for (let count = 20 + draw.below(131); count > 0; count--) {
    const next = nextTopic(map, draw);
    if (!next) continue;
    changeText(next, phrase(draw));
    if (draw.below(10) === 0) createBoundary(map, [next]);
    selectOnly(map, next);
    afterEach();
  }
  comeToRest();
}

const seeds = Array.from({ length: 40 }, (_, seed) => seed);

test.each(seeds)('a map that is typed by keys stays tidy: seed %i', (seed) => {
  const draw = new SeededRandom(seed);
  const opened = openWithHistory(mapOf('C'));
  const { map, stack, comeToRest } = opened;
  const before = stateOf(map);
  let columns = columnsIn(map);
  typeMap(opened, draw, () => {
    expect(disorderedColumns(columns)).toEqual([]);
    columns = columnsIn(map);
  });
  const expectTidy = () => {
    expect(coveredTopics(map)).toEqual([]);
    expect(crossedTexts(map)).toEqual([]);
    expect(leaningSides(map)).toEqual([]);
    expect(crowdedBranches(map)).toEqual([]);
    const past = new Past();
    for (const topic of map.topics) past.noteNew(topic);
    const again = makeRoom(map, past);
    expect([...again.values()].map(String)).toEqual([]);
  };
  expectTidy();
  const typed = stateOf(map);
  for (const folded of map.topics.filter(({ children }) => children.length > 1).slice(0, 5)) {
    toggleFolded(folded);
    toggleFolded(folded);
  }
  // Topics that were only folded and unfolded are at their old places again.
  expect(differences(typed, stateOf(map), 0.001).filter((line) => / [xy]: /.test(line))).toEqual([]);
  while (stack.undoState.canUndo) stack.undo();
  comeToRest();
  expect(differences(before, stateOf(map), 0.001)).toEqual([]);
  while (stack.undoState.canRedo) stack.redo();
  comeToRest();
  expect(differences(typed, stateOf(map), 0.001)).toEqual([]);
  for (let style = seed % 4; style < 28; style += 4) {
    changeMapStyle(map, style);
    expectTidy();
  }
  while (stack.undoState.canUndo) stack.undo();
  comeToRest();
  expect(differences(before, stateOf(map), 0.001)).toEqual([]);
});

const IMAGES = pictureLibraries().ovglobal_ImagesLibrary.images.map(({ guid }) => Guid.from(guid));

type MapChange = (map: MindMap, draw: SeededRandom) => unknown;

const SIZES: readonly MapChange[] = [
  (map, draw) => formats.fontCommands.changeFontSize(map, 8 + draw.below(30)),
  (map, draw) => formats.changeTopicShape(map, draw.below(27)),
  (map, draw) => changeTopicImage(map, draw.oneOf(IMAGES) ?? Guid.empty),
];

/** Changes that enlarge, move or show topics. */
const CHANGES: readonly MapChange[] = [
  ...SIZES,
  ({ lastSelectedTopic }) => lastSelectedTopic && toggleFolded(lastSelectedTopic),
  ({ lastSelectedTopic, topics }, draw) => {
    const parent = draw.oneOf(topics.filter(({ isVisible }) => isVisible));
    if (lastSelectedTopic && parent) reparentInPlace(lastSelectedTopic, parent);
  },
  (map) => deleteSelected(map),
  (map, draw) => {
    copySelected(map);
    selectOnly(map, draw.oneOf(map.topics.filter(({ isVisible }) => isVisible)) ?? null);
    paste(map);
  },
];

test.each(seeds.slice(0, 10))('whatever happens to its topics, none is covered: seed %i', async (seed) => {
  const draw = new SeededRandom(seed);
  const opened = openWithHistory(mapOf('C'));
  const { map, comeToRest } = opened;
  typeMap(opened, draw);
  for (let i = 0; i < 20; i++) {
    selectOnly(map, draw.oneOf(map.topics.filter((topic) => topic.isVisible && !topic.isCentral)) ?? null);
    const columns = columnsIn(map);
    const change = draw.oneOf(CHANGES);
    change?.(map, draw);
    comeToRest();
    if (change && SIZES.includes(change)) expect(disorderedColumns(columns)).toEqual([]);
    // Lets pictures load, which must move nothing.
    await new Promise((resolve) => setTimeout(resolve, 0));
    expect(coveredTopics(map)).toEqual([]);
  }
});

test.each(seeds.slice(0, 10))(
  'however much a topic grows, it keeps its place among its siblings: seed %i',
  (seed) => {
    const draw = new SeededRandom(seed);
    const opened = openWithHistory(mapOf('C'));
    const { map, stack } = opened;
    typeMap(opened, draw);
    for (let i = 0; i < 20; i++) {
      const columns = columnsIn(map);
      selectOnly(map, draw.oneOf(map.topics) ?? null);
      formats.fontCommands.changeFontSize(map, 120);
      expect(disorderedColumns(columns)).toEqual([]);
      expect(coveredTopics(map)).toEqual([]);
      stack.undo();
    }
  },
);

// With these seeds, branches reach around their siblings.
test.each([5, 21, 25, 26, 32])(
  'texts that get long and short again leave no trace in a typed map: seed %i',
  (seed) => {
    const draw = new SeededRandom(seed);
    const { map } = openWithHistory(mapOf('C'));
    for (let count = 20; count > 0; count--) {
      selectOnly(map, draw.oneOf(map.topics.filter(({ depth }) => depth < 4)) ?? null);
      const topic = createTopicForUser(map, child);
      if (topic) changeText(topic, phrase(draw));
    }
    const typed = map.topics.map(({ box }) => box.position);
    for (let i = 0; i < 40; i++) {
      const topic = draw.oneOf(map.topics);
      if (!topic) continue;
      const text = topic.text.getValue();
      changeText(topic, `${phrase(draw)} ${WORDS.join(' ')}`);
      changeText(topic, text);
      const distances = map.topics.map(({ box }, at) => box.position.distanceTo(typed[at] ?? box.position));
      expect(Math.max(...distances)).toBeLessThan(1);
    }
  },
);
