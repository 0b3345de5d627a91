/** The last line for errors that nobody caught: the user sees them, and the native host is told. */
import type { ExternalNotifier } from './hostNotifier.ts';

interface Fault {
  readonly message: string;
  readonly url: string;
  readonly line: number;
}

export class ErrorHook {
  /** Off while an editor of another maker runs in the page. */
  errorIsAlert = true;

  /** An error that comes with every move of the pointer would leave no way to save the map. */
  readonly #told = new Set<string>();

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
    if (!this.errorIsAlert || this.#told.has(text)) return;
    this.#told.add(text);
    try {
      this.host.send('onError', message, url, line, text);
    } catch {
      // The user is told in any case.
    }
    this.alert(text);
  }
}

/** Where an error came from stands in the first line of its trace that names a script. */
function faultOf(error: unknown): Fault {
  const [, url = '', line = '0'] = /((?:https?|file):[^\s()]+?):(\d+)(?::\d+)?/.exec(stackOf(error)) ?? [];
  return { message: String(error), url, line: Number(line) };
}

const stackOf = (error: unknown) => (error instanceof Error ? (error.stack ?? '') : '');
