/**
 * Plays long random sequences of commands, with undo and redo between them, often before the last animation is over.
 * Wherever the history comes back to a point, the map must look as it did when it was there before.
 */
import { expect } from 'vitest';
import { clipboard } from '../../model/live/clipboard.ts';
import type { DMapDocument } from '../../model/records/mapDocument.ts';
import type { SharingChannel } from '../channel.ts';
import { differences, type MapState, stateOf } from './mapState.ts';
import { type MapWithHistory, openWithHistory } from './openWithHistory.ts';

export type Command = (opened: MapWithHistory, draw: Draw) => void;

/** Draws that repeat with the same seed. */
export class Draw {
  private state: number;

  constructor(seed: number) {
    // Neighbouring seeds would begin alike.
    this.state = Math.imul(seed + 1, 0x9e3779b1);
  }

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
  map: DMapDocument;
  commands: Readonly<Record<string, Command>>;
  seed: number;
  steps: number;
}

/** A command, "undo" or "redo", with all that is drawn for it. */
interface Turn {
  name: string;
  seed: number;
}

/** Fails with the seed and the shortest sequence that it found to fail as well. */
export async function playRandomly(game: Game): Promise<void> {
  const draw = new Draw(game.seed);
  const names = Object.keys(game.commands);
  let turns: Turn[] = [];
  while (turns.length < game.steps) {
    const name = ['undo', 'redo'][draw.below(6)] ?? draw.oneOf(names) ?? '';
    const times = name === 'undo' || name === 'redo' ? 1 + draw.below(8) : 1;
    for (let i = 0; i < times; i++) turns.push({ name, seed: draw.below(2 ** 31) });
  }
  let failure = await play(game, turns);
  if (!failure) return;
  for (let i = turns.length - 1; i >= 0; i--) {
    const fewer = turns.toSpliced(i, 1);
    const sameFailure = await play(game, fewer);
    if (sameFailure) [turns, failure] = [fewer, sameFailure];
  }
  const sequence = turns.map(({ name, seed }) => `${name} ${seed}`).join(', ');
  throw new Error(`Seed ${game.seed} fails, and so does: ${sequence}`, { cause: failure });
}

async function play({ map, commands }: Game, turns: readonly Turn[]): Promise<unknown> {
  const points = new HistoryPoints(map);
  // It outlives the maps of the games before.
  clipboard.object = null;
  try {
    for (const { name, seed } of turns) {
      const draw = new Draw(seed);
      const command = commands[name];
      if (command) points.run(command, draw);
      else points.walk(name === 'undo' ? -1 : 1);
      await points.letTimePass(draw);
    }
    return undefined;
  } catch (error) {
    return error;
  }
}

/** Remembers how the map looked at each point of its history, as far as it came to rest there. */
class HistoryPoints {
  readonly #opened: MapWithHistory;
  readonly #known: (MapState | undefined)[];
  #point = 0;
  #last = 0;
  #closed = 0;

  constructor(map: DMapDocument) {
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
    command(this.#opened, draw);
    const made = this.#steps - before;
    if (made === 0) return;
    this.#known.length = this.#point + 1;
    this.#point += made;
    this.#last = this.#point;
  }

  walk(by: -1 | 1): void {
    const { stack } = this.#opened;
    if (by < 0) stack.undo();
    else stack.redo();
    this.#point = Math.min(this.#last, Math.max(0, this.#point + by));
  }

  /** Half of the time what comes next interrupts the animation. */
  async letTimePass(draw: Draw): Promise<void> {
    const milliseconds = draw.below(2) ? 2000 : draw.below(300);
    const { map, frames, loop, stack } = this.#opened;
    frames.run(milliseconds, 50);
    await new Promise((resolve) => setTimeout(resolve, 0)); // pictures arrive
    frames.run(milliseconds, 50);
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
