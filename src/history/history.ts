import type { PMapDocument } from '../model/live/map.ts';
import { notShared, type SharingChannel } from './channel.ts';
import { Materializer } from './materializer.ts';
import { SiblingOrder } from './siblingOrder.ts';
import { UndoRedoStack } from './undoRedoStack.ts';

interface Around {
  /** Shows a plain message. */
  alert(message: string): void;
  channel?: SharingChannel;
}

/** The edit history of a map, made together with the map and living as long. */
export function createHistory(map: PMapDocument, { alert, channel = notShared }: Around): UndoRedoStack {
  const order = new SiblingOrder(map);
  const applier = new Materializer(map, order, channel);
  return new UndoRedoStack({
    channel,
    user: () => map.ports.user(),
    alert,
    watch: (record) => order.watch(record),
    apply: (mode, record) => applier.apply(mode, record),
    showAsOne: (mode, earliest, work) => applier.showAsOne(mode, earliest, work),
  });
}
