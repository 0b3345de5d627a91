/** Several pages of one browser, without windows: they share real maps over connections that tests can let hang or break. */
import { WebSocket } from 'ws';
import type { Browser } from '../maps/sharing/browser.ts';
import type { Disk } from '../maps/sharing/disk.ts';
import { openShell, type User } from './openShell.ts';

export class FakeStorage {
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

/** The browser's database. Every page has its own access, so that a closed page can't change anything any more. */
export class FakeDisk implements Disk {
  constructor(
    private readonly texts = new Map<string, string>(),
    private readonly isGone = () => false,
  ) {}

  for(isGone: () => boolean): FakeDisk {
    return new FakeDisk(this.texts, isGone);
  }

  async read(start: string): Promise<ReadonlyMap<string, string>> {
    return new Map([...this.texts].filter(([name]) => name.startsWith(start)));
  }

  async change(texts: ReadonlyMap<string, string>, forgotten: Iterable<string>): Promise<void> {
    if (this.isGone()) await new Promise(() => {});
    for (const [name, text] of texts) this.texts.set(name, text);
    for (const name of forgotten) this.texts.delete(name);
  }
}

/** The connection of one page. 'calls' is a network that blocks WebSockets, and 'gone' a closed page. */
type State = 'open' | 'calls' | 'hanging' | 'broken' | 'gone';
const CALLS: ReadonlySet<State> = new Set(['open', 'calls']);

export class BrowserOfPages {
  readonly #sockets = new Map<string, Set<WebSocket>>();
  readonly #states = new Map<string, State>();
  readonly #events = new Map<string, EventTarget>();
  readonly #locks = new Map<string, Promise<unknown>>();
  readonly #memory = new FakeStorage();
  readonly #disk = new FakeDisk();

  /** The address is read at each use, since the service may be restarted at another one. */
  constructor(
    private readonly service: { readonly address: string },
    private readonly hasLocks = true,
  ) {}

  #stateOf = (person: string): State => this.#states.get(person) ?? 'open';

  /** Each person has one page at a time. */
  open(person: string, mapKey: string, user?: User) {
    const fetch = async (path: unknown, init?: RequestInit) => {
      if (CALLS.has(this.#stateOf(person))) {
        const reply = await globalThis.fetch(this.service.address + String(path), init);
        const text = await reply.text();
        if (CALLS.has(this.#stateOf(person))) return new Response(text, reply);
      }
      // A closed page never gets an answer.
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
        const held = (this.#locks.get(name) ?? Promise.resolve()).then(work);
        this.#locks.set(name, held);
        await held;
        if (this.#locks.get(name) === held) this.#locks.delete(name);
      },
      query: async () => ({ held: Array.from(this.#locks.keys(), (name) => ({ name })) }),
    };
    class PersonsWebSocket extends WebSocket {
      constructor(address: string) {
        const { pathname, search } = new URL(address);
        const origin = service.address.replace('http', 'ws');
        super(stateOf(person) === 'open' ? origin + pathname + search : 'ws://127.0.0.1:9');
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
    const disk = this.#disk.for(() => stateOf(person) === 'gone');
    const address = `${service.address}/`;
    return {
      address,
      WebSocket: PersonsWebSocket,
      events,
      storage: this.#memory,
      disk,
      ...(this.hasLocks && { locks }),
    } as unknown as Browser;
  }

  setLine(person: string, state: State): void {
    this.#states.set(person, state);
    if (state === 'hanging') return;
    // Messages sent while a connection hung never arrived, so it must not go on.
    for (const socket of this.#sockets.get(person) ?? []) socket.terminate();
    this.#sockets.get(person)?.clear();
  }

  /** The page is closed, or reloaded. */
  close(person: string): void {
    this.#events.get(person)?.dispatchEvent(new Event('pagehide'));
    this.setLine(person, 'gone');
    for (const name of this.#locks.keys()) if (name.includes(` ${person} `)) this.#locks.delete(name);
  }
}
