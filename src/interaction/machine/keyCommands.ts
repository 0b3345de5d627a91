import { Point } from '../../foundation/geometry/point.ts';
import { isDue, NEVER, pageClock } from '../../foundation/timers.ts';
import { copyAndKeep, cutAndKeep, pasteKept } from '../../model/live/clipboard/lastCopied.ts';
import { bendSelected } from '../../model/live/commands/bendRelationships.ts';
import { toggleCollapsedSelected } from '../../model/live/commands/collapse.ts';
import { addBoundary } from '../../model/live/commands/createLines.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { detachSelectedTopics } from '../../model/live/commands/reparent.ts';
import { isAlive, isBoundary, isRelationship, isTopic, type MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { MoveDirection } from '../../model/live/keyboardMove.ts';
import { lastTopic } from '../../model/live/lastPlace.ts';
import type { MindMap } from '../../model/live/map.ts';
import { isInColumn, passSiblings } from '../../model/live/placement/passSiblings.ts';
import { shiftSelected } from '../../model/live/placement/shiftSelected.ts';
import { selectAll, selectionClear, selectOnly } from '../../model/live/selection.ts';
import { LookupMenuAction, NewTopicKind } from '../../model/properties/viewEnums.ts';
import type { KeyCommand } from '../keyTable.ts';
import type { StateMachine } from './stateMachine.ts';
import type { StateMachineParts } from './stateMachineParts.ts';

/** How far a key moves topics and bends lines, in map units. */
const MOVE_DISTANCE = 20;

/** Milliseconds. Keys pressed within this time create only one topic. Press times count, as a busy page handles keys late. */
const CREATION_PAUSE = 100;

const selectedWithText = ({ lastSelected, lastSelectedTopic }: MindMap) =>
  isRelationship(lastSelected) ? lastSelected : lastSelectedTopic;

const hasText = (item: MapObject): boolean =>
  isTopic(item) ? !item.text.isAutomatic() : isRelationship(item) && item.textNode.text.getValue() !== '';

/** A second click on a topic deselects it, but what is typed next is still meant for it: selects it again. */
function selectLastAgain(map: MindMap): void {
  if (map.justDeselected && isAlive(map.justDeselected)) selectOnly(map, map.justDeselected);
}

/** What each command of `KEY_TABLE` does. `letters` is the typed text; `pressTime` is when the keys were pressed. */
export type KeyCommands = Readonly<
  Record<KeyCommand, (map: MindMap, letters?: string, pressTime?: number) => void>
>;

export function createKeyCommands(machine: StateMachine): KeyCommands {
  const { view } = machine.parts;
  let lastCreation = NEVER;
  let lastCreated: Topic | null = null;

  /** Creates the first topic of an empty map, or a topic at the place that a click on the canvas has marked. Else null. */
  const createAtMark = (map: MindMap): Topic | null => {
    if (map.topics.length === 0) return view.createCentral();
    return view.getPlaceMark() && !selectedWithText(map) ? view.createFloating() : null;
  };

  /** Creates a topic for the typed text. Returns null when the text is meant for the selected item instead. */
  const createForText = ({ lastSelected, mayHaveLostKeys }: MindMap): Topic | null => {
    if (!lastSelected) return view.createFloating();
    const isNext = isBoundary(lastSelected) || (mayHaveLostKeys && hasText(lastSelected));
    return isNext ? view.createTopic(NewTopicKind.sibling) : null;
  };

  const creating =
    (make: () => Topic | null): KeyCommands['addTopic'] =>
    (map, _letters, pressTime = pageClock.now()) => {
      const note = (now: number) => {
        lastCreation = now;
      };
      // The pause only counts while the topic created last is still selected.
      if (map.lastSelected !== lastCreated) lastCreation = NEVER;
      if (!isDue(lastCreation, note, CREATION_PAUSE, { now: () => pressTime })) return;
      const marked = createAtMark(map);
      // With nothing selected, continue from the topic that was selected last.
      if (!marked && !map.lastSelected) selectOnly(map, lastTopic(map));
      const topic = marked ?? make();
      selectOnly(map, topic);
      lastCreated = topic;
      if (topic && topic === map.central) machine.goIdle();
    };

  /** Moves the selected topics; subtopics pass their siblings on the way up or down. With only lines selected, bends these. */
  const moving = (x: number, y: number) => (map: MindMap) => {
    if (map.selectedTopics.length === 0) bendSelected(map, new Point(x, y), [1, 2]);
    const hasPassed = y !== 0 && passSiblings(map, y < 0 ? 'up' : 'down');
    // A topic at the end of its column stays there: further on are the topics of other branches.
    const isAtEnd = y !== 0 && map.selectedTopics.some(isInColumn);
    if (!hasPassed && !isAtEnd) shiftSelected(map, new Point(x, y));
    view.bringIntoSight(map.lastSelectedTopic);
  };

  const bendingEnd = (x: number, y: number) => (map: MindMap) => bendSelected(map, new Point(x, y), [2]);

  /** Searches the web only where the menu beside the selected topic would offer it. */
  const whereOffered = (search: (webCloud: StateMachineParts['webCloud']) => void) => () => {
    if (!view.offerLookupMenu(LookupMenuAction.none)) return;
    view.hideLookupMenu();
    search(machine.parts.webCloud);
  };

  return {
    addSibling: creating(() => view.createCentralOrTopic(NewTopicKind.sibling)),
    addTopic: creating(() => view.createTopic(NewTopicKind.child)),
    addCallout: creating(() => view.createTopic(NewTopicKind.callout)),
    addRelationship: () => view.startRelation(),
    addBoundary,
    write(map, letters) {
      lastCreation = NEVER;
      selectLastAgain(map);
      const before = map.lastSelected;
      const topic = createAtMark(map) ?? createForText(map);
      if (topic) selectOnly(map, topic);
      const item = selectedWithText(map);
      const made = topic ? { step: map.stack.lastStep, before } : undefined;
      if (item) machine.go('TypingState', item, { letters, made });
    },
    editText(map) {
      selectLastAgain(map);
      const item = selectedWithText(map);
      if (item) machine.go('TypingState', item, { caret: 'atEnd' });
    },
    resizePicture({ lastSelectedTopic: topic }) {
      if (topic?.box.getImageRect()) machine.go('ResizeImageState', topic);
    },
    deleteSelected(map) {
      deleteSelected(map);
      machine.goIdle();
    },
    deleteBack(map) {
      // Keys may have got lost while the page changed: Backspace is then meant for a letter, not for the topic.
      if (!map.mayHaveLostKeys) this.deleteSelected(map);
    },
    detachSelectedTopics,

    lookUp: whereOffered((webCloud) => webCloud.lookup()),
    explore: whereOffered((webCloud) => webCloud.explore(LookupMenuAction.exploreMinimal)),

    undo: () => view.undo(),
    redo: () => view.redo(),
    cutSelected: cutAndKeep,
    copySelected: copyAndKeep,
    pasteSelected: () => pasteKept(() => view.pasteSelected()),

    goUp: () => view.keyboardMove(MoveDirection.up),
    goDown: () => view.keyboardMove(MoveDirection.down),
    goLeft: () => view.keyboardMove(MoveDirection.left),
    goRight: () => view.keyboardMove(MoveDirection.right),
    extendUp: () => view.extendSelection(MoveDirection.up),
    extendDown: () => view.extendSelection(MoveDirection.down),
    extendLeft: () => view.extendSelection(MoveDirection.left),
    extendRight: () => view.extendSelection(MoveDirection.right),
    goToNextLine: () => view.goToLine(1),
    goToPreviousLine: () => view.goToLine(-1),
    moveUp: moving(0, -MOVE_DISTANCE),
    moveDown: moving(0, MOVE_DISTANCE),
    moveLeft: moving(-MOVE_DISTANCE, 0),
    moveRight: moving(MOVE_DISTANCE, 0),
    bendEndUp: bendingEnd(0, -MOVE_DISTANCE),
    bendEndDown: bendingEnd(0, MOVE_DISTANCE),
    bendEndLeft: bendingEnd(-MOVE_DISTANCE, 0),
    bendEndRight: bendingEnd(MOVE_DISTANCE, 0),
    fold: toggleCollapsedSelected,
    selectAll: (map) => selectAll(map, true, true, true),
    selectTopics: (map) => selectAll(map, true, false, false),
    selectLines: (map) => selectAll(map, false, true, true),
    selectNothing: selectionClear,

    zoomIn: () => view.zoomAtMiddle(1),
    zoomOut: () => view.zoomAtMiddle(-1),
    sway: () => view.oscillateEnter(),
    switchShadows({ ports: { frames } }) {
      frames.skipShadow = !frames.skipShadow;
    },
  };
}
