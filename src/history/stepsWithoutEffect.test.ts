import { expect, test } from 'vitest';
import { applyRequestedFormats } from '../importExport/hostFormats.ts';
import { mergeAnswer } from '../importExport/web/mergeAnswer.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { createBoundary } from '../model/live/commands/createLines.ts';
import { createTopicForUser } from '../model/live/commands/createTopics.ts';
import { toggleFoldedSelected } from '../model/live/commands/fold.ts';
import { detachSelectedTopics } from '../model/live/commands/reparent.ts';
import { clearSelectedFormats } from '../model/live/formats/clearFormats.ts';
import { fontCommands } from '../model/live/formats/formats.ts';
import type { MindMap } from '../model/live/map.ts';
import { selectOnly } from '../model/live/selection.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { openShared, openWithHistory } from './testing/openWithHistory.ts';

test.each<[string, string | null, (map: MindMap) => void]>([
  ['folding a topic without subtopics', 'A', toggleFoldedSelected],
  ['detaching a floating topic', 'F', detachSelectedTopics],
  ['clearing formats where none are set', 'A', clearSelectedFormats],
  ['a format while nothing is selected', null, (map) => fontCommands.changeFontBold(map, true)],
])('%s leaves undo and redo as they were', (_, selected, command) => {
  const { map, topic, stack } = openWithHistory('C\n  A\nF');
  const { text } = topic('A');
  // A callout that goes along with its boundary is looked at after each command.
  selectOnly(map, createBoundary(map, [topic('A')]));
  createTopicForUser(map, NewTopicKind.callout);
  changeText(topic('A'), 'changed');
  stack.undo();
  const { lastStep } = stack;
  selectOnly(map, selected ? topic(selected) : null);
  command(map);
  expect(stack.lastStep === lastStep).toBe(true);
  stack.redo();
  expect(text.getValue()).toBe('changed');
});

test.each<[string, (map: MindMap) => void]>([
  ['formats that a topic has already', (map) => applyRequestedFormats(map, '{"text":"A","fontBold":"true"}')],
  ['an answer from the web without topics', (map) => mergeAnswer(map, { nodes: new Map(), edges: [] })],
])('after %s, people who share the map hear of the next edit only', (_, work) => {
  const { mine, theirs } = openShared('C\n  A\n  B');
  selectOnly(mine.map, mine.topic('A'));
  fontCommands.changeFontBold(mine.map, true);
  work(mine.map);
  changeText(mine.topic('B'), 'changed');
  expect(theirs.topic('B').lastUserAction).toBe('text');
});
