/** Shows uncaught errors to the user, and reports them to the native host. */
import type { HostNotifier } from './hostNotifier.ts';

interface Fault {
  readonly message: string;
  readonly url: string;
  readonly line: number;
}

/** An error is shown again only if it has not occurred for this many milliseconds. */
const QUIET = 3000;

export class ErrorHook {
  /** False while a photo editor, which may be third-party code, is open: errors are then neither shown nor reported. */
  errorIsAlert = true;

  /** When each error occurred last, by its text. An alert at every move of the pointer would leave no way to save the map. */
  readonly #came = new Map<string, number>();

  constructor(
    private readonly host: Pick<HostNotifier, 'send'>,
    private readonly alert: (text: string) => void,
  ) {}

  /** The browser still writes each error to its console. */
  listen(page: Window): void {
    page.addEventListener('error', ({ message, filename, lineno }) => {
      this.#tell({ message, url: filename, line: lineno });
    });
    page.addEventListener('unhandledrejection', ({ reason }) => this.#tell(faultOf(reason)));
  }

  /** For errors that were caught so that other work goes on, such as those in an animation frame. */
  report(error: unknown): void {
    console.error(error);
    this.#tell(faultOf(error));
  }

  #tell({ message, url, line }: Fault): void {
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
    // `alert` blocks the page, so the quiet time starts when the user closes it.
    this.#came.set(text, performance.now());
  }
}

/** Takes script and line from the first line of the stack trace that names a script. */
function faultOf(error: unknown): Fault {
  const [, url = '', line = '0'] = /((?:https?|file):[^\s()]+?):(\d+)(?::\d+)?/.exec(stackOf(error)) ?? [];
  return { message: String(error), url, line: Number(line) };
}

const stackOf = (error: unknown) => (error instanceof Error ? (error.stack ?? '') : '');
