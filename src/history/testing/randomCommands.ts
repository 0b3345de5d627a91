/**
 * Plays long random sequences of commands, with undo and redo between them, often before the last animation is over.
 * Wherever the history comes back to a point, the map must look as it did when it was there before.
 */
import { expect } from 'vitest';
import type { SharingChannel } from '../channel.ts';
import { differences, type MapState, stateOf } from './mapState.ts';
import { type MapWithHistory, openWithHistory } from './openWithHistory.ts';

export interface Command {
  name: string;
  run(opened: MapWithHistory, draw: Draw): void;
}

/** Draws that repeat with the same seed. */
export class Draw {
  constructor(private state: number) {}

  /** A whole number from 0 up to but not including `end`. */
  below(end: number): number {
    this.state = (Math.imul(this.state, 1664525) + 1013904223) >>> 0;
    return Math.floor((this.state / 2 ** 32) * end);
  }

  /** Nothing from an empty list. */
  oneOf<T>(list: readonly T[]): T | undefined {
    return list[this.below(list.length)];
  }
}

interface Game {
  map: string;
  commands: readonly Command[];
  seed: number;
  steps: number;
}

/** Fails with the seed and the whole sequence. */
export async function playRandomly({ map, commands, seed, steps }: Game): Promise<void> {
  const draw = new Draw(seed);
  const played: string[] = [];
  const points = new HistoryPoints(map);
  try {
    for (let i = 0; i < steps; i++) {
      const turn = draw.below(4);
      const command = turn < 2 ? undefined : draw.oneOf(commands);
      played.push(command?.name ?? (turn === 0 ? 'undo' : 'redo'));
      if (command) points.run(command, draw);
      else if (turn === 0) points.undo();
      else points.redo();
      // Half of the time the next command interrupts the animation of this one.
      await points.letTimePass(draw.below(2) ? 2000 : draw.below(300));
    }
  } catch (error) {
    throw new Error(`Seed ${seed}: ${played.join(', ')}`, { cause: error });
  }
}

/** Remembers how the map looked at each point of its history, as far as it came to rest there. */
class HistoryPoints {
  readonly #opened: MapWithHistory;
  readonly #known: (MapState | undefined)[];
  #point = 0;
  #last = 0;
  #closed = 0;

  constructor(map: string) {
    // Each step, or group of steps, is sent once when it is closed.
    const channel: SharingChannel = {
      isOngoing: true,
      send: () => {
        this.#closed += 1;
      },
      clearAfterSave: () => {},
    };
    this.#opened = openWithHistory(map, channel);
    this.#known = [stateOf(this.#opened.map)];
  }

  run(command: Command, draw: Draw): void {
    const before = this.#steps;
    command.run(this.#opened, draw);
    const made = this.#steps - before;
    if (made === 0) return;
    this.#known.length = this.#point + 1;
    this.#point += made;
    this.#last = this.#point;
  }

  undo(): void {
    this.#opened.stack.undo();
    this.#point = Math.max(0, this.#point - 1);
  }

  redo(): void {
    this.#opened.stack.redo();
    this.#point = Math.min(this.#last, this.#point + 1);
  }

  async letTimePass(milliseconds: number): Promise<void> {
    const { map, frames, loop, stack } = this.#opened;
    frames.run(milliseconds);
    await new Promise((resolve) => setTimeout(resolve, 0)); // pictures arrive
    frames.run(milliseconds);
    if (loop.animation.onGoingAnimation || stack.stillGoingForward) return;
    const now = stateOf(map);
    const before = this.#known[this.#point];
    if (before) expect(differences(before, now, 2)).toEqual([]);
    this.#known[this.#point] = now;
  }

  /** Closed ones and the open one. */
  get #steps(): number {
    return this.#closed + Number(this.#opened.stack.stillGoingForward);
  }
}
