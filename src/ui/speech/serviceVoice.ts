import type { Voice } from './reader.ts';

/** The voice of an external service. Requests go through the hosting service, which has the key. */
export class ServiceVoice implements Voice {
  onPaused?: (isPaused: boolean) => void;
  #request = new AbortController();
  #isPaused = false;

  constructor(
    private readonly address: string,
    private readonly audio: HTMLAudioElement,
  ) {}

  async canSpeak(): Promise<boolean> {
    if (!this.address) return false;
    const answer = await fetch(this.address).catch(() => undefined);
    const { canSpeak = false } = answer?.ok ? await answer.json().catch(() => ({})) : {};
    return canSpeak === true;
  }

  async say(text: string): Promise<void> {
    const { audio } = this;
    this.#request = new AbortController();
    this.#isPaused = false;
    // Some browsers let only those sounds begin later that were loaded by a click.
    audio.load();
    const { signal } = this.#request;
    const answer = await fetch(this.address, { method: 'POST', body: text, signal });
    if (!answer.ok) throw new Error(`The service answers ${answer.status}`);
    const sound = URL.createObjectURL(await answer.blob());
    try {
      await this.#play(sound, signal);
    } finally {
      audio.onended = audio.onerror = audio.onpause = audio.onplay = null;
      audio.removeAttribute('src');
      URL.revokeObjectURL(sound);
    }
  }

  #play(sound: string, signal: AbortSignal): Promise<void> {
    const { audio } = this;
    return new Promise((done, fail) => {
      signal.addEventListener('abort', () => fail(new Error('Stopped')));
      audio.onended = () => done();
      audio.onerror = () => fail(new Error('The sound cannot be played'));
      audio.onpause = () => audio.ended || this.onPaused?.(true);
      audio.onplay = () => this.onPaused?.(false);
      audio.loop = false;
      audio.src = sound;
      if (!this.#isPaused) audio.play().catch(fail);
    });
  }

  pause(): void {
    this.#isPaused = true;
    this.audio.pause();
  }

  resume(): void {
    this.#isPaused = false;
    // While the sound is still on its way, it begins by itself.
    if (this.audio.src) this.audio.play().catch(() => {});
  }

  stop(): void {
    this.#request.abort();
    this.audio.pause();
  }
}
