import { expect, it } from 'vitest';
import { Matrix } from '../foundation/geometry/matrix.ts';
import { Point } from '../foundation/geometry/point.ts';
import { Topic } from '../model/live/items/topic.ts';
import { selectionAdd, selectOnly } from '../model/live/selection.ts';
import { RecordingStack } from '../model/live/testing/fakePorts.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { TopicType } from '../model/properties/enums.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { createCommands } from './commands.ts';
import { ToolTip } from './tooltip.ts';
import { Viewport } from './viewport.ts';

const { child } = NewTopicKind;

/** A map on a display of double density, with its origin in the page's corner. */
function open(outline: string) {
  const log: string[] = [];
  const pane = { width: 1000, height: 700, ratio: 2 };
  let viewport: Viewport | undefined;
  const opened = openTestMap(outline, {
    partsFor: (map) => {
      viewport = new Viewport(map, () => pane);
      viewport.setMatrix(Matrix.identity);
      return { stack: new RecordingStack(), screen: viewport };
    },
  });
  const view = { map: opened.map, ratio: 2, toolTip: new ToolTip(), viewportOf: () => viewport as Viewport };
  const commands = createCommands(view, {
    machine: {
      quit: () => log.push('quit'),
      goIdle: () => log.push('idle'),
      isPanning: () => false,
      go: (state, ..._args) => log.push(state) > 0,
    },
    replays: { stop: () => log.push('replay stops'), creation: () => log.push('replay') },
  });
  return { ...opened, commands, log };
}

it('takes surface points, and tells in page points where the mark of a new topic stands', () => {
  const { commands, map, topic } = open('C');
  expect(commands.setPlaceMark(new Point(200, 100))).toEqual(new Point(39, 34));
  expect(String(map.overlays.placeMark)).toBe('39,34:161,66');
  expect(commands.setPlaceMark(null)).toBeNull();
  const { center } = topic('C').box;
  expect(commands.getTopic(center.times(2))).toBe(topic('C'));
});

it('creates the first topic at the mark, which then disappears, and others at the given point', () => {
  const { commands, map } = open('');
  expect(commands.createCentralOrTopic(child)).toBeNull();
  commands.setPlaceMark(new Point(200, 100));
  const central = commands.createCentralOrTopic(child, new Point(0, 0));
  expect(central).toBe(map.central);
  expect(central?.box.center.equals(new Point(100, 50))).toBe(true);
  selectOnly(commands.map, central);
  commands.setPlaceMark(new Point(400, 400));
  const topic = commands.createCentralOrTopic(child, new Point(600, 200));
  expect(topic?.parent).toBe(central);
  expect(topic?.box.center.equals(new Point(300, 100))).toBe(true);
  expect(map.overlays.placeMark).toBeNull();
  expect(commands.createFloating().box.center.equals(new Point(0, 0))).toBe(true);
});

it('connects two selected items at once; otherwise the user picks the other end', () => {
  const { commands, map, topic, log } = open('C\n  A\n  B');
  selectOnly(map, topic('A'));
  commands.startRelation();
  expect(log).toEqual(['HoverCreateRelationshipState']);
  selectionAdd(map, topic('B'));
  commands.startRelation();
  expect(map.relationships.map(({ ref1, ref2 }) => [ref1, ref2])).toEqual([[topic('A'), topic('B')]]);
});

it('ends every way of presenting', () => {
  const { commands, map, log } = open('C');
  commands.focusLensEnter();
  expect(map.lastSelectedTopic).toBe(map.central);
  Object.assign(commands.flags, { isFocusLensShown: true, isOscillateShown: true, isAnimateCreation: true });
  expect(map.overlays.focusLens).toBe(true);
  commands.creationLeave();
  expect(log).toEqual(['replay stops', 'FocusLensState', 'replay stops', 'idle']);
  commands.globalPresentationLeave();
  expect(log.slice(4)).toEqual(['quit', 'replay stops', 'idle']);
  expect({ ...commands.flags }).toEqual({
    isFocusLensShown: false,
    isOscillateShown: false,
    isAnimateCreation: false,
  });
});

it('brings into view what was pasted outside the window', () => {
  const { commands, map } = open('C');
  const pasted = commands.showingNew(() => {
    const made = new Topic(map, { topicType: TopicType.floatingElement });
    made.box.setPosition(new Point(5000, 100));
    return made;
  });
  map.ports.frames.animation.endUnlessForShow();
  expect(commands.transform(pasted.box.rect.bottomRight).x).toBeLessThan(1000);
});
