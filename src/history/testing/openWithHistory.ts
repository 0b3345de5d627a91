import { openTestMap, type TestMap, type TestSurroundings } from '../../model/live/testing/openTestMap.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import { recordFromText, recordText, type TRMain } from '../changeRecords.ts';
import type { SharingChannel } from '../channel.ts';
import { createHistory } from '../history.ts';
import type { UndoRedoStack } from '../undoRedoStack.ts';

export interface MapWithHistory extends Omit<TestMap, 'stack'> {
  stack: UndoRedoStack;
  /** Lets everything that glides come to its end. */
  settle(): void;
}

/** A test map whose edits can be undone. A message that the history shows fails the test. */
export function openWithHistory(
  stored?: DMapDocument | string,
  channel?: SharingChannel,
  settings?: TestSurroundings['settings'],
): MapWithHistory {
  const alert = (message: string) => {
    throw new Error(message);
  };
  let stack: UndoRedoStack | undefined;
  const opened = openTestMap(stored, {
    ...(settings && { settings }),
    partsFor: (map, screen) => {
      stack = createHistory(map, { alert, ...(channel && { channel }) });
      return { stack, screen };
    },
  });
  if (!stack) throw new Error('The map asked for no history');
  return { ...opened, stack, settle: () => opened.frames.run(1000, 100) };
}

interface SharedMap {
  mine: MapWithHistory;
  theirs: MapWithHistory;
  /** All that has gone from one to the other. */
  sent: readonly TRMain[];
}

/** Two people with a copy of the same map each; what the one does reaches the other as text. */
export function openShared(stored: DMapDocument | string): SharedMap {
  const sent: TRMain[] = [];
  const channelTo = (other: () => MapWithHistory): SharingChannel => ({
    isOngoing: true,
    send: (edits) => {
      for (const edit of 'actions' in edits ? [edits] : edits) {
        sent.push(edit);
        other().stack.replay(recordFromText(recordText(edit)));
      }
    },
    clearAfterSave: () => {},
  });
  const mine: MapWithHistory = openWithHistory(
    stored,
    channelTo(() => theirs),
  );
  const theirs: MapWithHistory = openWithHistory(
    stored,
    channelTo(() => mine),
  );
  return { mine, theirs, sent };
}
