/**
 * The commands: all that people do with the open map by keys, buttons and menus, each in a row of one table. Keys name these
 * rows (`keyTable.ts`), and so do the menus on the map. Buttons of the page and hosts call them by the entry points of the same
 * names.
 */
import { degToRad } from '../foundation/geometry/numbers.ts';
import { Point } from '../foundation/geometry/point.ts';
import { pageClock } from '../foundation/timers.ts';
import { copyAndKeep, cutAndKeep, pasteKept } from '../model/live/clipboard/lastCopied.ts';
import { paste } from '../model/live/clipboard/paste.ts';
import { bendSelected } from '../model/live/commands/bendRelationships.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { addBoundary, createRelationship } from '../model/live/commands/createLines.ts';
import {
  createCentralTopic,
  createFloatingInMiddle,
  createFloatingTopic,
  createTopicForUser,
} from '../model/live/commands/createTopics.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { toggleFoldedSelected } from '../model/live/commands/fold.ts';
import { detachSelectedTopics } from '../model/live/commands/reparent.ts';
import {
  isAlive,
  isBoundary,
  isMapItem,
  isRelationship,
  isTopic,
  type MapObject,
} from '../model/live/item.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { lastTopic } from '../model/live/lastPlace.ts';
import type { MindMap } from '../model/live/map.ts';
import { isInColumn, passSiblings } from '../model/live/placement/passSiblings.ts';
import { shiftSelected } from '../model/live/placement/shiftSelected.ts';
import { extendSelection, MoveDirection, selectLine, selectNeighbour } from '../model/live/selectByKeys.ts';
import { selectAll, selectionClear, selectOnly, selectVisible } from '../model/live/selection.ts';
import { LookupMenuAction, NewTopicKind } from '../model/properties/viewEnums.ts';
import { closeLookupMenu, topicToLookUp } from '../view2d/menus/lookupMenu.ts';
import type { StateMachine } from './machine/stateMachine.ts';
import { createPresentingCommands } from './presentingCommands.ts';

/** Passed to a command that is called by keys. */
export interface KeyPress {
  /** The typed text; undefined for keys that type none, and where the browser types it into the page's text box. */
  readonly letters?: string | undefined;
  /** When the keys were pressed, on the page's clock: a busy page handles them late. */
  readonly time?: number | undefined;
}

/** How far a key moves topics and bends lines, in map units. */
const MOVE_DISTANCE = 20;

/** Milliseconds. Keys pressed within this time create only one topic. */
const CREATION_PAUSE = 100;

/** Milliseconds. Whoever types later has seen that a second click has deselected the topic, and means another one. */
const RESELECTION_TIME = 1000;

const selectedWithText = ({ lastSelected, lastSelectedTopic }: MindMap) =>
  isRelationship(lastSelected) ? lastSelected : lastSelectedTopic;

/** A second click on a topic deselects it, but what is typed at once is still meant for it: selects it again. */
function selectLastAgain(map: MindMap): void {
  const { justDeselected } = map.userState;
  if (justDeselected && isAlive(justDeselected)) selectOnly(map, justDeselected);
}

/** Creates a floating topic at the place that a click on the canvas has marked, or else in the middle. */
function createFloating(map: MindMap): Topic {
  const { placeMark } = map.overlays;
  return placeMark ? createFloatingTopic(map, placeMark.getCenter()) : createFloatingInMiddle(map);
}

/** Creates the first topic of an empty map, or one at the marked place. Null while there is no such place. */
function createAtMark(map: MindMap): Topic | null {
  const { placeMark } = map.overlays;
  if (map.topics.length === 0) return createCentralTopic(map, placeMark?.getCenter() ?? new Point());
  return placeMark && !selectedWithText(map) ? createFloating(map) : null;
}

/** Creates a topic for the typed text. Returns null when the text is meant for the selected item instead. */
function createForText(map: MindMap): Topic | null {
  const item = map.lastSelected;
  if (!item) return createFloating(map);
  const hasText = isTopic(item)
    ? !item.text.isAutomatic()
    : isRelationship(item) && item.textNode.text.getValue() !== '';
  const isNext = isBoundary(item) || (map.userState.mayHaveLostKeys && hasText);
  return isNext ? createTopicForUser(map, NewTopicKind.sibling) : null;
}

export type Commands = ReturnType<typeof createCommands>;

/** Each command takes the open map. `press` is only passed by keys, other arguments only by entry points. */
export function createCommands(machine: StateMachine) {
  const { keys, webCloud } = machine.parts;
  /** The topic that keys created last, and when they were pressed. */
  let lastMade: { readonly topic: Topic | null; readonly time: number } | undefined;

  /** Ends what the user is doing on the map first, which records a drag or a text. */
  const quitting =
    <A extends unknown[]>(run: (map: MindMap, ...args: A) => void) =>
    (map: MindMap, ...args: A): void => {
      machine.quit();
      run(map, ...args);
    };

  /** Keys may be pressed with nothing selected, and the user goes on with them, so they open no text box. */
  const adding = (kind: NewTopicKind) => (map: MindMap, press?: KeyPress) => {
    if (!press) {
      machine.addForUser(() => createTopicForUser(map, kind));
      return;
    }
    const { time = pageClock.now() } = press;
    // The pause only counts while the topic created last is still selected.
    if (lastMade?.topic === map.lastSelected && time - lastMade.time <= CREATION_PAUSE) return;
    const create = () => {
      const marked = createAtMark(map);
      if (!marked && !map.lastSelected) selectOnly(map, lastTopic(map));
      return marked ?? createTopicForUser(map, kind);
    };
    lastMade = { topic: machine.addForUser(create, { opensText: false }), time };
  };

  const write = (map: MindMap, { letters, time = pageClock.now() }: KeyPress = {}) => {
    lastMade = undefined;
    if (time - map.userState.deselectedAt <= RESELECTION_TIME) selectLastAgain(map);
    const before = map.lastSelected;
    const topic = machine.addForUser(() => createAtMark(map) ?? createForText(map), { opensText: false });
    const item = selectedWithText(map);
    const made = topic ? { step: map.stack.lastStep, before } : undefined;
    if (item) machine.go('TypingState', item, { letters, made });
  };

  const showSelected = (map: MindMap) => {
    if (map.lastSelectedTopic) machine.viewport.bringTopicIntoSight(map.lastSelectedTopic);
  };
  const going = (direction: MoveDirection) => (map: MindMap) => {
    selectNeighbour(map, direction);
    showSelected(map);
  };
  const extending = (direction: MoveDirection) => (map: MindMap) => {
    extendSelection(map, direction);
    showSelected(map);
  };
  /** Selects the next or the previous relationship or boundary. */
  const goingToLine = (step: 1 | -1) => (map: MindMap) => {
    const line = selectLine(map, step);
    if (line) machine.viewport.bringIntoSight(line.getAnchorRect());
  };

  /** Moves the selected topics; subtopics pass their siblings on the way up or down. With only lines selected, bends these. */
  const moving = (x: number, y: number) => (map: MindMap) => {
    if (map.selectedTopics.length === 0) bendSelected(map, new Point(x, y), [1, 2]);
    const hasPassed = y !== 0 && passSiblings(map, y < 0 ? 'up' : 'down');
    // A topic at the end of its column stays there: further on are the topics of other branches.
    const isAtEnd = y !== 0 && map.selectedTopics.some(isInColumn);
    if (!hasPassed && !isAtEnd) shiftSelected(map, new Point(x, y));
    showSelected(map);
  };
  const bendingEnd = (x: number, y: number) => (map: MindMap) => bendSelected(map, new Point(x, y), [2]);

  const remove = quitting((map, press?: KeyPress) => {
    deleteSelected(map);
    // The pointer may still be on a menu of what is gone, or of what has moved up: both close, with their tip.
    if (press) machine.goIdle();
  });

  const zoom = quitting((_map, steps?: number) => {
    if (steps) machine.viewport.zoomAtMiddle(steps);
  });

  /** Searches the web only where the menu beside the selected topic would offer it. */
  const searching = (search: () => void) => (map: MindMap) => {
    if (!topicToLookUp(map)) return;
    closeLookupMenu(map);
    search();
  };

  return {
    addTopic: adding(NewTopicKind.child),
    addSibling: adding(NewTopicKind.sibling),
    addCallout: adding(NewTopicKind.callout),
    addFloating: (map: MindMap) => void machine.addForUser(() => createFloating(map)),
    /** Connects the two selected items. Unless there are exactly two, the user picks the other end. */
    addRelationship(map: MindMap) {
      const [start, end, ...others] = map.selectedItems.filter(isMapItem);
      if (start && end && others.length === 0) selectOnly(map, createRelationship(map, start, end) ?? end);
      else machine.go('HoverCreateRelationshipState');
    },
    addBoundary,
    write,
    editText(map: MindMap) {
      selectLastAgain(map);
      const item = selectedWithText(map);
      if (item) machine.go('TypingState', item, { caret: 'atEnd' });
    },
    resizePicture({ lastSelectedTopic: topic }: MindMap) {
      if (topic?.box.getImageRect()) machine.go('ResizeImageState', topic);
    },
    /** Changes the text of an item, by default the last selected one. */
    changeText({ lastSelected }: MindMap, text?: string, item: MapObject | null = lastSelected) {
      if (text === undefined || !(isTopic(item) || isRelationship(item))) return;
      const first = isTopic(item) && item.text.isAutomatic() ? item : undefined;
      changeText(item, text);
      if (first && !first.text.isAutomatic()) webCloud.tryAutomaticLookUp(first);
    },
    deleteSelected: remove,
    /** Keys may have got lost while the page changed: Backspace is then meant for a letter, not for the topic. */
    deleteBack(map: MindMap, press?: KeyPress) {
      if (!map.userState.mayHaveLostKeys) remove(map, press);
    },
    detachSelectedTopics,

    lookUp: searching(() => webCloud.lookup()),
    explore: searching(() => webCloud.explore(LookupMenuAction.exploreMinimal)),

    undo: quitting((map) => map.stack.undo()),
    redo: quitting((map) => map.stack.redo()),
    cutSelected: quitting(cutAndKeep),
    copySelected: quitting(copyAndKeep),
    pasteSelected: quitting((map) => pasteKept(() => machine.showingNew(() => paste(map)))),

    goUp: going(MoveDirection.up),
    goDown: going(MoveDirection.down),
    goLeft: going(MoveDirection.left),
    goRight: going(MoveDirection.right),
    extendUp: extending(MoveDirection.up),
    extendDown: extending(MoveDirection.down),
    extendLeft: extending(MoveDirection.left),
    extendRight: extending(MoveDirection.right),
    goToNextLine: goingToLine(1),
    goToPreviousLine: goingToLine(-1),
    moveUp: moving(0, -MOVE_DISTANCE),
    moveDown: moving(0, MOVE_DISTANCE),
    moveLeft: moving(-MOVE_DISTANCE, 0),
    moveRight: moving(MOVE_DISTANCE, 0),
    bendEndUp: bendingEnd(0, -MOVE_DISTANCE),
    bendEndDown: bendingEnd(0, MOVE_DISTANCE),
    bendEndLeft: bendingEnd(-MOVE_DISTANCE, 0),
    bendEndRight: bendingEnd(MOVE_DISTANCE, 0),
    fold: toggleFoldedSelected,
    selectAll,
    selectTopics: (map: MindMap) => selectVisible(map, map.topics),
    selectLines: (map: MindMap) => selectVisible(map, [...map.boundaries, ...map.relationships]),
    selectNothing: selectionClear,

    viewZoom: zoom,
    zoomIn: (map: MindMap) => zoom(map, 1),
    zoomOut: (map: MindMap) => zoom(map, -1),
    viewCenter: quitting(() => machine.viewport.resetMatrix()),
    /** Shows the whole map; with Shift held, its middle in natural size. */
    viewReset: quitting(() => {
      if (keys.shift) machine.viewport.resetMatrix();
      else machine.viewport.fitWholeMap();
    }),
    viewResetSkewRotate: () => machine.viewport.resetMatrixSkewRotate(),
    viewRotate(_map: MindMap, degrees?: number) {
      if (degrees) machine.viewport.rotateMap(degToRad(degrees));
    },
    /** In thousandths. */
    viewSkewX(_map: MindMap, value?: number) {
      if (value) machine.viewport.skewMapX(value / 1000);
    },
    switchShadows({ ports: { frames } }: MindMap) {
      frames.skipShadow = !frames.skipShadow;
    },

    ...createPresentingCommands(machine),
  };
}
