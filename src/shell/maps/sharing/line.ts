/** The line to a room at the service. When it breaks it is laid again, as long as it takes. */

/** The room is no more. */
const GONE = 4410;
/** The second one is the browser's own, for a message that is too long. */
const REFUSED: ReadonlySet<number> = new Set([4400, 1009]);

/** To hand a longer message to the browser may hold up the page; as a file the browser takes it in the background. */
const LONG = 100_000;

/** Before the next attempt, in milliseconds. */
const FIRST_PAUSE = 300;
const LONGEST_PAUSE = 8000;

interface LineParts {
  readonly address: string;
  onOpen(): void;
  onMessage(message: Uint8Array): void;
  onBroken(): void;
  /** The service could not use what was sent last. The line stays closed. */
  onRefused(): void;
  /** The room is no more. It is told again after a while, unless somebody closes the line. */
  onGone(): void;
}

export class Line {
  #socket: WebSocket | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pause = FIRST_PAUSE;
  #isClosed = true;
  readonly #tryNow = () => {
    if (!this.#socket) this.#lay();
  };

  /** The browser knows it at once; the connection itself would seem open for a while. */
  readonly #breakNow = () => this.giveUp();

  constructor(private readonly parts: LineParts) {
    this.open();
  }

  open(): void {
    if (!this.#isClosed) return;
    this.#isClosed = false;
    window.addEventListener('online', this.#tryNow);
    window.addEventListener('offline', this.#breakNow);
    this.#lay();
  }

  #lay(): void {
    clearTimeout(this.#timer);
    const socket = new WebSocket(this.parts.address);
    socket.binaryType = 'arraybuffer';
    this.#socket = socket;
    socket.onopen = () => {
      this.#pause = FIRST_PAUSE;
      this.parts.onOpen();
    };
    socket.onmessage = ({ data }) => this.parts.onMessage(new Uint8Array(data));
    socket.onclose = ({ code }) => {
      if (this.#socket === socket) this.#break(code);
    };
  }

  #break(code: number): void {
    this.#socket = undefined;
    if (this.#isClosed) return;
    this.parts.onBroken();
    if (REFUSED.has(code)) {
      this.close();
      this.parts.onRefused();
      return;
    }
    if (code === GONE) {
      this.#pause = LONGEST_PAUSE;
      this.parts.onGone();
      // The map may already be open anew.
      if (this.#isClosed) return;
    }
    this.#timer = setTimeout(this.#tryNow, this.#pause);
    this.#pause = Math.min(2 * this.#pause, LONGEST_PAUSE);
  }

  /** Whatever is not sent is asked for again when the line is back. */
  send(message: Uint8Array): void {
    if (this.#socket?.readyState !== WebSocket.OPEN) return;
    const bytes = message as Uint8Array<ArrayBuffer>;
    this.#socket.send(bytes.length > LONG ? new Blob([bytes]) : bytes);
  }

  /** It looks open, but nothing has come through for long. */
  giveUp(): void {
    const socket = this.#socket;
    socket?.close();
    // The browser may wait minutes for the other side.
    if (socket) this.#break(0);
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#timer);
    window.removeEventListener('online', this.#tryNow);
    window.removeEventListener('offline', this.#breakNow);
    this.#socket?.close(1000);
  }
}
