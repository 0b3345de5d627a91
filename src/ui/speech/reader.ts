import { piecesOf } from './pieces.ts';

export interface Voice {
  /** Called when something else pauses or resumes the voice, such as the keys of a headset. */
  onPaused?: (isPaused: boolean) => void;
  /** Resolves when the text has been heard to its end; rejects when it can't be heard. */
  say(text: string): Promise<void>;
  pause(): void;
  resume(): void;
  /** Stops for good: `say` never resolves then. */
  stop(): void;
}

export type Reading = 'stopped' | 'playing' | 'paused';

interface Listeners {
  changed(reading: Reading): void;
  /** Called when there is no voice that can be heard. */
  silent(): void;
}

/** Reads texts aloud, with the first voice that can be heard. */
export class Reader {
  #reading: Reading = 'stopped';
  #voice: Voice | undefined;
  /** Counts the texts, so that `read` notices when its text was stopped. */
  #texts = 0;

  constructor(private readonly listeners: Listeners) {}

  get reading(): Reading {
    return this.#reading;
  }

  async read(text: string, voices: readonly Voice[]): Promise<void> {
    this.stop();
    const pieces = piecesOf(text);
    if (pieces.length === 0) return;
    const number = this.#texts;
    const left = [...voices];
    for (const voice of left) {
      voice.onPaused = (isPaused) => {
        if (number === this.#texts && this.#reading !== 'stopped')
          this.#become(isPaused ? 'paused' : 'playing');
      };
    }
    this.#become('playing');
    for (const piece of pieces) {
      let isHeard = false;
      while (!isHeard && left[0]) {
        this.#voice = left[0];
        isHeard = await this.#voice.say(piece).then(
          () => true,
          () => false,
        );
        if (number !== this.#texts) return;
        if (!isHeard) left.shift();
      }
    }
    this.#become('stopped');
    if (left.length === 0) this.listeners.silent();
  }

  pause(): void {
    if (this.#reading !== 'playing') return;
    this.#voice?.pause();
    this.#become('paused');
  }

  resume(): void {
    if (this.#reading !== 'paused') return;
    this.#voice?.resume();
    this.#become('playing');
  }

  stop(): void {
    this.#texts += 1;
    this.#voice?.stop();
    this.#voice = undefined;
    this.#become('stopped');
  }

  #become(reading: Reading): void {
    this.#reading = reading;
    this.listeners.changed(reading);
  }
}
