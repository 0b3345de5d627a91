import { expect } from 'vitest';
import type { EditRecord } from '../changeRecords.ts';
import { differences, type MapState, stateOf } from './mapState.ts';
import { type MapWithHistory, openShared } from './openWithHistory.ts';

/** Two copies of a map, to see that an edit can be undone and redone, and reaches the other copy each time. */
export class EditCheck {
  readonly mine: MapWithHistory;
  readonly theirs: MapWithHistory;
  readonly sent: readonly EditRecord[];

  constructor(stored: Parameters<typeof openShared>[0]) {
    const { mine, theirs, sent } = openShared(stored);
    this.mine = mine;
    this.theirs = theirs;
    this.sent = sent;
  }

  /** Returns what the edit has changed. `name` tells in a failure which edit it was. */
  run(name: string, edit: (opened: MapWithHistory) => void): string[] {
    const { stack } = this.mine;
    const before = this.#look(`${name} before`);
    const { lastStep } = stack;
    edit(this.mine);
    const after = this.#look(name);
    if (stack.lastStep === lastStep) return [];
    stack.undo();
    this.#compare(`undo of ${name}`, before, this.#look(`undo of ${name}`));
    stack.redo();
    this.#compare(`redo of ${name}`, after, this.#look(`redo of ${name}`));
    return differences(before, after);
  }

  /** The state of `mine` after all animations. `theirs` must equal it, but only its subtopics must be in the same order. */
  #look(moment: string): MapState {
    this.mine.comeToRest();
    this.theirs.comeToRest();
    const [mine, theirs] = [this.mine, this.theirs].map(({ map }) => stateOf(map, { withOrder: false }));
    if (mine && theirs) this.#compare(`${moment}, at others`, mine, theirs);
    return stateOf(this.mine.map);
  }

  #compare(moment: string, before: MapState, after: MapState): void {
    expect({ moment, differences: differences(before, after) }).toEqual({ moment, differences: [] });
  }
}
