import { openTestMap, type TestMap, type TestSurroundings } from '../../model/live/testing/openTestMap.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import { SharedMap } from '../../sharing/sharedMap.ts';
import type { EditRecord } from '../changeRecords.ts';
import type { SharingChannel } from '../channel.ts';
import { createHistory } from '../history.ts';
import type { UndoRedoStack } from '../undoRedoStack.ts';

export interface MapWithHistory extends Omit<TestMap, 'stack'> {
  stack: UndoRedoStack;
  /** Lets all animations end. */
  comeToRest(): void;
}

/** A test map whose edits can be undone. A message that the history shows fails the test. */
export function openWithHistory(
  stored?: MapRecord | string,
  channel?: SharingChannel,
  draw?: TestSurroundings['draw'],
): MapWithHistory {
  const alert = (message: string) => {
    throw new Error(message);
  };
  let stack: UndoRedoStack | undefined;
  const opened = openTestMap(stored, {
    ...(draw && { draw }),
    partsFor: (map, viewport) => {
      stack = createHistory(map, alert);
      if (channel) stack.channel = channel;
      return { stack, viewport };
    },
  });
  if (!stack) throw new Error('The map asked for no history');
  return { ...opened, stack, comeToRest: () => opened.frames.run(1000, 100) };
}

interface SharedCopies {
  mine: MapWithHistory;
  theirs: MapWithHistory;
  /** The steps that either has made, undone or redone. */
  sent: readonly EditRecord[];
}

/** Two people with a copy of the same map each; what the one does reaches the other at once. */
export function openShared(stored: MapRecord | string): SharedCopies {
  const sent: EditRecord[] = [];
  const people: { opened: MapWithHistory; shared: SharedMap }[] = [];
  let time = 0;
  const open = (page: string) => {
    const opened = openWithHistory(stored, {
      isOngoing: true,
      leavesToOthers: (...asked) => shared.leavesToOthers(...asked),
      send(edits) {
        sent.push(...edits);
        shared.send(edits);
      },
    });
    const shared: SharedMap = new SharedMap(opened.map, {
      page,
      readOnly: false,
      isOngoing: true,
      now: () => ++time,
      send(values) {
        for (const other of people) if (other.opened !== opened) other.shared.receive(values);
      },
      whoIs: (name) => ({ name, color: '0x33aa55' }),
      news: {
        onOwnTextsReplaced() {},
        onOthersTextReplaced() {},
        onLineConflicts() {},
        onReturned() {},
        onKept() {},
        onUndeleted() {},
        onSavedWords() {},
        onDeletedUnread() {},
        onSelectionDeleted() {},
      },
    });
    people.push({ opened, shared });
    return opened;
  };
  return { mine: open('mine'), theirs: open('theirs'), sent };
}
