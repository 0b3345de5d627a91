/** The last line for errors that nobody caught: the user sees them, and the native host is told. */
import type { ExternalNotifier } from './hostNotifier.ts';

interface Fault {
  readonly message: string;
  readonly url: string;
  readonly line: number;
}

/** An error that has not come for so long, in milliseconds, is told again: the same button may have failed once more. */
const QUIET = 3000;

export class ErrorHook {
  /** Off while an editor of another maker runs in the page. */
  errorIsAlert = true;

  /** When each came last. One that comes with every move of the pointer would leave no way to save the map. */
  readonly #came = new Map<string, number>();

  constructor(
    private readonly host: Pick<ExternalNotifier, 'send'>,
    private readonly alert: (text: string) => void,
  ) {}

  /** The browser still writes each error to its console. */
  listen(page: Window): void {
    page.addEventListener('error', ({ message, filename, lineno }) => {
      this.tell({ message, url: filename, line: lineno });
    });
    page.addEventListener('unhandledrejection', ({ reason }) => this.tell(faultOf(reason)));
  }

  /** For errors that were caught so that the rest goes on, such as those inside a frame. */
  report(error: unknown): void {
    console.error(error);
    this.tell(faultOf(error));
  }

  private tell({ message, url, line }: Fault): void {
    const text = `Error occured: ${message}\n${line}\n${url}`;
    if (!this.errorIsAlert) return;
    const before = this.#came.get(text) ?? Number.NEGATIVE_INFINITY;
    this.#came.set(text, performance.now());
    if (performance.now() - before < QUIET) return;
    try {
      this.host.send('onError', message, url, line, text);
    } catch {
      // The user is told in any case.
    }
    this.alert(text);
    // Nothing else comes while the message is read.
    this.#came.set(text, performance.now());
  }
}

/** Where an error came from stands in the first line of its trace that names a script. */
function faultOf(error: unknown): Fault {
  const [, url = '', line = '0'] = /((?:https?|file):[^\s()]+?):(\d+)(?::\d+)?/.exec(stackOf(error)) ?? [];
  return { message: String(error), url, line: Number(line) };
}

const stackOf = (error: unknown) => (error instanceof Error ? (error.stack ?? '') : '');
