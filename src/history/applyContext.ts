import type { MindMap } from '../model/live/map.ts';
import type { HistoryMode } from './undoRedoStack.ts';

/** Collects what is left to do while one record is applied to the map. */
export class ApplyContext {
  #deferred: (() => void)[] = [];

  constructor(
    readonly map: MindMap,
    readonly mode: HistoryMode,
  ) {}

  /** Work that needs all values of the record in place, such as computing automatic ones. */
  defer(work: () => void): void {
    this.#deferred.push(work);
  }

  /** Called when all actions have been applied. */
  finish(): void {
    for (const work of this.#deferred) work();
    this.#deferred = [];
  }
}
