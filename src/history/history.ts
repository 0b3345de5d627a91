import type { MindMap } from '../model/live/map.ts';
import { RecordApplier } from './recordApplier.ts';
import { RememberedOrder } from './rememberedOrder.ts';
import { UndoRedoStack } from './undoRedoStack.ts';

/** The edit history of a map, made together with the map and living as long. `alert` shows a plain message. */
export function createHistory(map: MindMap, alert: (message: string) => void): UndoRedoStack {
  const order = new RememberedOrder(map);
  const applier = new RecordApplier(map, order, () => stack.channel);
  const stack: UndoRedoStack = new UndoRedoStack({
    user: () => map.ports.user(),
    alert,
    watch: (record) => order.watch(record),
    apply: (mode, record) => applier.apply(mode, record),
    showAsOne: (mode, earliest, work) => applier.showAsOne(mode, earliest, work),
  });
  return stack;
}
