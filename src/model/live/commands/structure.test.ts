import { beforeEach, expect, test } from 'vitest';
import { RAINBOW } from '../../../foundation/colors/colors.ts';
import { EditCheck } from '../../../history/testing/checkEdit.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { fullMap } from '../../records/testing/fullMap.ts';
import { clipboard } from '../clipboard/clipboard.ts';
import { copySelected } from '../clipboard/copyTree.ts';
import { paste } from '../clipboard/paste.ts';
import type { MindMap } from '../map.ts';
import { select } from '../testing/commands.ts';
import { openTestMap, type TestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { createTopicForUser } from './createTopics.ts';
import { deleteSelected } from './deleteSelected.ts';
import { reparentInPlace } from './reparent.ts';

const { child, callout } = NewTopicKind;

beforeEach(() => {
  clipboard.object = null;
});

type Edit = (opened: Pick<TestMap, 'map' | 'topic'>) => void;

const selectNamed = (map: MindMap, names: string) => select(map, ...names.split(', ').filter(Boolean));

/** Works on these items, selected in this order. */
const on =
  (names: string, work: (map: MindMap) => void): Edit =>
  ({ map }) => {
    selectNamed(map, names);
    work(map);
  };

/** Pastes the former items onto the latter one. */
const copied = (names: string, onto: string): Edit =>
  on(names, (map) => {
    copySelected(map);
    selectNamed(map, onto);
    paste(map);
  });

const hung =
  (name: string, parent: string): Edit =>
  ({ topic }) =>
    reparentInPlace(topic(name), topic(parent));

test.each<[string, Edit]>([
  ['a subtopic of a folded topic', on('B', (map) => createTopicForUser(map, child))],
  ['subtopics of unfolded and folded topics', on('B, A', (map) => createTopicForUser(map, child))],
  ['callouts of lines', on('B, boundary, relationship', (map) => createTopicForUser(map, callout))],
  ['a topic under a folded one', hung('F1', 'B')],
  ['the central topic under another one', hung('C', 'F1')],
  ['deleting all ends of a line', on('A, F, relationship', deleteSelected)],
  ['pasting onto a relationship', copied('C, F1', 'relationship')],
  ['pasting everything onto a topic', copied('A, boundary, relationship, C', 'A')],
  ['replacing a boundary', copied('boundary, F1', 'boundary')],
])('%s can be undone and redone, and reaches the others', (name, edit) => {
  const check = new EditCheck(fullMap());
  expect(check.run(name, edit)).not.toEqual([]);
});

test.each<[string, Edit]>([
  ['hung on another topic', hung('F', 'A')],
  ['pasted there', copied('F', 'A')],
])(
  'lines below a floating topic keep their colours when it is %s, also those of the rainbow',
  (name, edit) => {
    const stored = mapOf('C\n  A\nF\n  F1', { hasRainbowStyle: true });
    for (const topic of stored.topics) if (topic.text === 'F1') topic.lineColor = RAINBOW[0];
    const check = new EditCheck(stored);
    check.run(name, edit);
    const [below] = check.mine.topic('A').children[0]?.children ?? [];
    expect(below?.lineColor.getUserValue()).toBe(RAINBOW[0]);
  },
);

test('pictures from another map reach the others too', () => {
  on('A', copySelected)(openTestMap(fullMap()));
  const check = new EditCheck('C');
  expect(check.run('pasting', on('C', paste))).not.toEqual([]);
  expect(check.theirs.map.topics[1]?.icons).toHaveLength(2);
});
