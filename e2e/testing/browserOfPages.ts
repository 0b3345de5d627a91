/** Several pages of one browser without their windows: the real life of a map, on lines that hang and break. */
import { vi } from 'vitest';
import { WebSocket } from 'ws';
import { openShell } from '../../src/shell/testing/openShell.ts';

class Storage {
  getItem(name: string): string | null {
    return (this as unknown as Record<string, string>)[name] ?? null;
  }
  setItem(name: string, text: string): void {
    Reflect.set(this, name, text);
  }
  removeItem(name: string): void {
    Reflect.deleteProperty(this, name);
  }
}

/** The line of one page, by the word with which the page signs. */
type State = 'open' | 'hanging' | 'broken' | 'gone';

export class BrowserOfPages {
  readonly #sockets = new Map<string, Set<WebSocket>>();
  readonly #states = new Map<string, State>();
  readonly #locks = new Set<string>();

  constructor(private readonly address: string) {
    const browser = this;
    vi.stubGlobal('window', new EventTarget());
    vi.stubGlobal('document', new EventTarget());
    vi.stubGlobal('localStorage', new Storage());
    vi.stubGlobal('location', { href: `${address}/` });
    vi.stubGlobal('navigator', {
      sendBeacon: () => true,
      locks: {
        async request(name: string, work: () => Promise<void>) {
          browser.#locks.add(name);
          await work();
          browser.#locks.delete(name);
        },
        query: async () => ({ held: [...browser.#locks].map((name) => ({ name })) }),
      },
    });
    vi.stubGlobal(
      'WebSocket',
      class extends WebSocket {
        readonly #person: string;

        constructor(line: string) {
          const [person = ''] = (new URL(line).searchParams.get('page') ?? '').split(' ');
          super(browser.#stateOf(person) === 'open' ? line : 'ws://127.0.0.1:9');
          this.#person = person;
          this.on('error', () => {});
          browser.#sockets.set(person, (browser.#sockets.get(person) ?? new Set()).add(this));
        }

        override send(message: Uint8Array): void {
          if (browser.#stateOf(this.#person) === 'open') super.send(message);
        }

        override emit(name: string, ...values: unknown[]): boolean {
          const isHeard = name !== 'message' || browser.#stateOf(this.#person) === 'open';
          return isHeard && super.emit(name, ...values);
        }
      },
    );
  }

  #stateOf = (person: string): State => this.#states.get(person) ?? 'open';

  /** Whoever opens a map has one page, and another word for each. */
  open(person: string, mapKey: string) {
    const fetch = async (path: unknown, init?: RequestInit) => {
      if (this.#stateOf(person) === 'open') {
        const reply = await globalThis.fetch(this.address + String(path), init);
        const text = await reply.text();
        if (this.#stateOf(person) === 'open') return new Response(text, reply);
      }
      // Nothing happens any more in a page that is gone.
      if (this.#stateOf(person) === 'gone') await new Promise(() => {});
      throw new TypeError('Failed to fetch');
    };
    return openShell(`/Editor/Edit/${mapKey}/${person}/UGxhbg__`, {}, undefined, { person, fetch });
  }

  setLine(person: string, state: State): void {
    this.#states.set(person, state);
    if (state === 'hanging') return;
    // What was said into a line that hung never arrived, so that one must not go on.
    for (const socket of this.#sockets.get(person) ?? []) socket.terminate();
    this.#sockets.get(person)?.clear();
  }

  /** The page is closed, or reloaded. */
  close(person: string): void {
    window.dispatchEvent(new Event('pagehide'));
    this.setLine(person, 'gone');
    for (const name of this.#locks) if (name.includes(` ${person} `)) this.#locks.delete(name);
  }
}
