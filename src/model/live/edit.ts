/** The one way to edit a map: everything that the work changes and records is one undo step, complete on return. */
import { EditKind } from '../properties/edits.ts';
import type { Past } from './clearance/past.ts';
import type { MindMap } from './map.ts';
import type { Flight } from './mapJournal.ts';
import type { OpenStep } from './ports.ts';

/**
 * Makes a change and closes the step at once, also when the work fails. Work that places topics tells `past` how they have come
 * there, where others could not know.
 */
export function edit<T>(map: MindMap, kind: EditKind, work: (step: OpenStep, past: Past) => T): T {
  const isPart = map.journal.isInEdit;
  commitDragFirst(map);
  return map.journal.record(kind, 'edit', () => {
    const step = map.stack.begin(kind);
    try {
      const result = work(step, map.clearance.past);
      // An edit within another leaves this to the outer one.
      if (!isPart) map.clearance.makeRoomFor(step);
      return result;
    } finally {
      step.flush();
    }
  });
}

/** A running drag is a step of its own, and the drag goes on from there. */
function commitDragFirst({ journal, userState }: MindMap): void {
  if (!journal.isInEdit) userState.commitDrag?.();
}

/** For topics that the user throws: the work moves them to where they will land, and records that. */
export function recordThrow(map: MindMap, flight: Flight, work: () => void): void {
  map.journal.record(EditKind.method_Switch_Topic_Position, 'edit', work, flight);
}

/** Joins all steps of the work into one undo, groups within it too. With a `kind`, listeners also see them as one such change. */
export function group<T>(map: MindMap, work: () => T, kind?: EditKind): T {
  commitDragFirst(map);
  return kind === undefined ? join(map, work) : map.journal.record(kind, 'edit', () => join(map, work));
}

/** Joins all steps of the work and an earlier step into one undo, unless another step has come since: for work after a wait. */
export function groupAfter<T>(map: MindMap, earlier: object | undefined, work: () => T): T {
  commitDragFirst(map);
  return join(map, work, earlier);
}

function join<T>(map: MindMap, work: () => T, earlier?: object): T {
  if (map.stack.isInGroup) return work();
  map.stack.beginGroup(earlier);
  try {
    return makeRoomOnce(map, work);
  } finally {
    map.stack.endGroup();
  }
}

/**
 * For many edits at once, such as an import: neighbours go aside when all of it is there. That is a step of its own,
 * recorded as if the user had moved these topics together.
 */
export function makeRoomOnce<T>(map: MindMap, work: () => T): T {
  return map.clearance.runAsGroup(work, (move) => edit(map, EditKind.method_Switch_Selected_Position, move));
}
