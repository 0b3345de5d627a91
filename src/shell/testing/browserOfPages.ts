/** Several pages of one browser without their windows: the real life of a map, on lines that hang and break. */
import { WebSocket } from 'ws';
import type { Browser } from '../maps/sharing/browser.ts';
import { openShell, type User } from './openShell.ts';

export class Memory {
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

/** The line of one page, by the word with which the page signs. With calls alone, some network lets no WebSocket through. */
type State = 'open' | 'calls' | 'hanging' | 'broken' | 'gone';
const CALLS: ReadonlySet<State> = new Set(['open', 'calls']);

export class BrowserOfPages {
  readonly #sockets = new Map<string, Set<WebSocket>>();
  readonly #states = new Map<string, State>();
  readonly #events = new Map<string, EventTarget>();
  readonly #locks = new Set<string>();
  readonly #memory = new Memory();

  /** The service may come back at another address. */
  constructor(private readonly service: { readonly address: string }) {}

  #stateOf = (person: string): State => this.#states.get(person) ?? 'open';

  /** Whoever opens a map has one page, and another word for each. */
  open(person: string, mapKey: string, user?: User) {
    const fetch = async (path: unknown, init?: RequestInit) => {
      if (CALLS.has(this.#stateOf(person))) {
        const reply = await globalThis.fetch(this.service.address + String(path), init);
        const text = await reply.text();
        if (CALLS.has(this.#stateOf(person))) return new Response(text, reply);
      }
      // Nothing happens any more in a page that is gone.
      if (this.#stateOf(person) === 'gone') await new Promise(() => {});
      throw new TypeError('Failed to fetch');
    };
    const surroundings = { person, fetch, browser: this.#surround(person), user };
    return openShell(`/Editor/Edit/${mapKey}/${person}/UGxhbg__`, {}, undefined, surroundings);
  }

  #surround(person: string): Browser {
    const { service } = this;
    const stateOf = this.#stateOf;
    const sockets = new Set<WebSocket>();
    this.#sockets.set(person, sockets);
    const events = new EventTarget();
    this.#events.set(person, events);
    const locks = {
      request: async (name: string, work: () => Promise<void>) => {
        this.#locks.add(name);
        await work();
        this.#locks.delete(name);
      },
      query: async () => ({ held: [...this.#locks].map((name) => ({ name })) }),
    };
    class Line extends WebSocket {
      constructor(line: string) {
        const { pathname, search } = new URL(line);
        const address = service.address.replace('http', 'ws');
        super(stateOf(person) === 'open' ? address + pathname + search : 'ws://127.0.0.1:9');
        this.on('error', () => {});
        sockets.add(this);
      }

      override send(message: Uint8Array): void {
        if (stateOf(person) === 'open') super.send(message);
      }

      override emit(name: string, ...values: unknown[]): boolean {
        return (name !== 'message' || stateOf(person) === 'open') && super.emit(name, ...values);
      }
    }
    const parts = { address: `${service.address}/`, WebSocket: Line, events, storage: this.#memory, locks };
    return parts as unknown as Browser;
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
    this.#events.get(person)?.dispatchEvent(new Event('pagehide'));
    this.setLine(person, 'gone');
    for (const name of this.#locks) if (name.includes(` ${person} `)) this.#locks.delete(name);
  }
}
