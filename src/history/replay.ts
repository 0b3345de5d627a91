import type { PMapDocument } from '../model/live/map.ts';
import type { UndoRedoEnum } from './undoRedoStack.ts';

/** Collects what is left to do while one record is applied to the map. */
export class Replay {
  #deferred: (() => void)[] = [];

  constructor(
    readonly map: PMapDocument,
    readonly mode: UndoRedoEnum,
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
