import { expect } from 'vitest';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import type { SharingChannel } from '../channel.ts';
import { SeededRandom } from './draw.ts';
import { differences, type MapState, stateOf } from './mapState.ts';
import { type MapWithHistory, openWithHistory } from './openWithHistory.ts';
import { letTimePass, type Turn, takeTurn } from './randomGame.ts';

/**
 * Remembers how a map looked at each point of its history, if its animations ended there. When undo and redo come back to a
 * point, the map must look the same.
 */
export class HistoryPoints {
  readonly #opened: MapWithHistory;
  readonly #known: (MapState | undefined)[];
  #point = 0;
  #last = 0;
  #closed = 0;

  constructor(map: MapRecord) {
    // Each step, or group of steps, is sent once when it is closed, also when it has changed nothing and can't be undone.
    const channel: SharingChannel = {
      isOngoing: true,
      send: (edits) => {
        const last = edits.at(-1);
        if (last && last === this.#opened.stack.lastStep) this.#closed += 1;
      },
    };
    this.#opened = openWithHistory(map, channel);
    this.#known = [stateOf(this.#opened.map)];
  }

  async play(turn: Turn): Promise<void> {
    const draw = new SeededRandom(turn.seed);
    const before = this.#closed;
    takeTurn(this.#opened, turn, draw);
    if (turn.name === 'undo') this.#point = Math.max(0, this.#point - 1);
    else if (turn.name === 'redo') this.#point = Math.min(this.#last, this.#point + 1);
    else this.#goOn(this.#closed - before);
    // Half of the time the next turn interrupts the animation of this one.
    await letTimePass(this.#opened, draw.below(2) ? 1000 : draw.below(300));
    this.#compare();
  }

  #goOn(made: number): void {
    if (made === 0) return;
    this.#known.length = this.#point + 1;
    this.#point += made;
    this.#last = this.#point;
  }

  #compare(): void {
    const { map, loop } = this.#opened;
    if (loop.animation.isAnimating) return;
    const now = stateOf(map);
    const before = this.#known[this.#point];
    if (before) {
      expect(differences(before, now)).toEqual([]);
      // Topics must return to exactly the same place. Only the control points of lines are kept in whole units.
      expect(differences(before, now, 0).filter((line) => / [xy]: /.test(line))).toEqual([]);
    }
    this.#known[this.#point] = now;
  }
}
