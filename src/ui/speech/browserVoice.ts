import type { Voice } from './reader.ts';

interface Saying {
  readonly text: string;
  /** Index of the word that is being said. */
  place: number;
  done(): void;
  fail(error: Error): void;
}

/** The browser's own voice. It pauses by breaking off and goes on at the same word, since many browsers cannot pause. */
export class BrowserVoice implements Voice {
  #saying: Saying | undefined;
  /** Kept here, since browsers may otherwise discard it and never fire its `end` event. */
  #utterance: SpeechSynthesisUtterance | undefined;

  say(text: string): Promise<void> {
    return new Promise((done, fail) => {
      this.#saying = { text, place: 0, done, fail };
      this.resume();
    });
  }

  resume(): void {
    const saying = this.#saying;
    if (!saying) return;
    if (!('speechSynthesis' in window)) {
      saying.fail(new Error('This browser has no voice'));
      return;
    }
    const start = saying.place;
    const utterance = new SpeechSynthesisUtterance(saying.text.slice(start));
    this.#utterance = utterance;
    const isCurrent = () => this.#utterance === utterance;
    utterance.lang = navigator.language;
    utterance.onboundary = ({ charIndex }) => {
      if (isCurrent()) saying.place = start + charIndex;
    };
    utterance.onend = () => isCurrent() && saying.done();
    utterance.onerror = ({ error }) => isCurrent() && saying.fail(new Error(error));
    speechSynthesis.speak(utterance);
  }

  pause(): void {
    this.#utterance = undefined;
    if ('speechSynthesis' in window) speechSynthesis.cancel();
  }

  stop(): void {
    this.#saying = undefined;
    this.pause();
  }
}
