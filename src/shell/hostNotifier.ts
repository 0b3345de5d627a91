/** Sends notices of what happens in the editor to the native host. On a plain page it does nothing. */
import type { Settings } from '../foundation/settings.ts';

/** What each notice carries. */
export interface HostNotices {
  onError: [message: string, url: string, line: number, msg: string];
  debugWrite: [message: string];
  /** The editor sends neither of these two: they are for programs that are debugged inside a host. */
  alert: [message: string];
  debugBreak: [];
  doShowUserInputMenu: [x: number, y: number, text: string, sel: boolean];
  doShowNativeNotes: [notes: string];
  doCloseKeyboard: [];
  doSaveAndGoBack: [];
  doDiscardAndGoBack: [];
  onProgramReady: [];
  /** A new map, as JSON. */
  onCreateMap: [json: string];
  onMapLoaded: [];
  onTopicLinkClick: [url: string];
  onInputTextDismissed: [];
  getResourceBySendingBack: [key: string, type: string];
  onAsyncExportReady: [exportType: string, id: string, content: string];
  /** These two go to iOS hosts only; elsewhere the page's own hooks are called. */
  onSelectionChanged: [states: object];
  onPropertyChanged: [states: object];
  onTapOnMap: [];
}

export type NoticeName = keyof HostNotices;

interface NoticeForm<Values extends readonly unknown[] = readonly unknown[]> {
  /** Names of the values, for hosts that get them as an object. */
  readonly args: { readonly [I in keyof Values]: string };
  /** The notice's name for Windows hosts; if left out, its own name with a capital first letter. */
  readonly met?: string;
  /** The name of the object's type for Windows hosts; if left out, `met` followed by "Class". */
  readonly typ?: string;
  /** Not sent to other hosts. */
  readonly onlyIOS?: true;
}

const FORMS: { readonly [N in NoticeName]: NoticeForm<HostNotices[N]> } = {
  onError: { args: ['message', 'url', 'line', 'msg'], met: 'Onerror', typ: 'ErrorClass' },
  debugWrite: { args: ['message'], typ: 'DebugClass' },
  alert: { args: ['message'] },
  debugBreak: { args: [] },
  doShowUserInputMenu: { args: ['x', 'y', 'text', 'sel'] },
  doShowNativeNotes: { args: ['notes'] },
  doCloseKeyboard: { args: [] },
  doSaveAndGoBack: { args: [] },
  doDiscardAndGoBack: { args: [] },
  onProgramReady: { args: [], typ: 'object' },
  onCreateMap: { args: ['json'] },
  onMapLoaded: { args: [], typ: 'object' },
  onTopicLinkClick: { args: ['url'] },
  onInputTextDismissed: { args: [], typ: 'object' },
  getResourceBySendingBack: { args: ['key', 'type'] },
  onAsyncExportReady: { args: ['exportType', 'id', 'content'] },
  onSelectionChanged: { args: ['states'], onlyIOS: true },
  onPropertyChanged: { args: ['states'], onlyIOS: true },
  onTapOnMap: { args: [] },
};

type HostObject = Record<string, ((...values: unknown[]) => unknown) | undefined>;

/** What hosts put into the page's global scope. */
export interface HostScope {
  externalAndroid?: HostObject;
  externalQt?: HostObject;
  webkit?: { messageHandlers?: Record<string, { postMessage(message: unknown): void } | undefined> };
  external?: { notify?(text: string): void };
  open(url: string, target: string, features: string): unknown;
}

// The cast is needed since hosts add their objects to the global scope themselves.
export const hostScope = (): HostScope => globalThis as unknown as HostScope;

type HostFlags = Pick<Settings, 'android' | 'Qt' | 'iOS' | 'winrt' | 'isInWebView'>;

/** The flags choose the channel. Calls throw when the host lacks the object or method that its flag promises. */
export class HostNotifier {
  constructor(
    private readonly flags: HostFlags,
    private readonly scope: HostScope,
  ) {}

  send<N extends NoticeName>(name: N, ...values: HostNotices[N]): void {
    const { android, Qt, iOS } = this.flags;
    if (android || Qt) {
      if (!FORMS[name].onlyIOS) this.#callHost(name, values);
    } else if (iOS) this.#postMessage(name, values);
    else if (!FORMS[name].onlyIOS) this.notify(...envelopeOf(name, values));
  }

  /** Sends any message to a Windows host. Scripts of other programs may call it for messages that are not in `HostNotices`. */
  notify(met: string, typ: string, obj: object): void {
    if (this.flags.winrt) this.#tellWindows(JSON.stringify({ met, typ, obj }));
  }

  /** Windows hosts get the map's own JSON without an envelope: it already has the member `met`. */
  sendNewMap(json: string): void {
    if (this.flags.winrt) this.#tellWindows(json);
    else this.send('onCreateMap', json);
  }

  openLink(url: string): void {
    if (this.flags.isInWebView) this.send('onTopicLinkClick', url);
    else this.scope.open(url, '_blank', 'noopener');
  }

  /** Whether a link can be opened: 1 yes, 0 no, -1 when there is nobody to ask. */
  checkUrl(url: string): number {
    const { android, Qt, iOS } = this.flags;
    if (android || Qt) return this.#callHost('checkUrl', [url]) ? 1 : 0;
    return iOS ? 1 : -1;
  }

  #callHost(method: string, values: readonly unknown[]): unknown {
    const host = this.flags.android ? this.scope.externalAndroid : this.scope.externalQt;
    // Has to be called as a method of the host object: native objects reject a detached function.
    if (!host?.[method]) throw new Error(`The native host has no ${method}`);
    return host[method](...values);
  }

  #postMessage(name: NoticeName, values: readonly unknown[]): void {
    const handler = this.scope.webkit?.messageHandlers?.[name];
    if (!handler) throw new Error(`The native host has no handler for ${name}`);
    const { args } = FORMS[name];
    // iOS hosts expect 0 or 1 in place of booleans.
    const plain = inWholePixels(name, values).map((value) =>
      typeof value === 'boolean' ? Number(value) : value,
    );
    handler.postMessage(args.length > 1 ? recordOf(args, plain) : (plain[0] ?? ''));
  }

  #tellWindows(text: string): void {
    if (!this.scope.external?.notify) throw new Error('The native host has no notify');
    this.scope.external.notify(text);
  }
}

function envelopeOf(name: NoticeName, values: readonly unknown[]): [met: string, typ: string, obj: object] {
  const { args, met = name.charAt(0).toUpperCase() + name.slice(1), typ = `${met}Class` } = FORMS[name];
  return [met, typ, recordOf(args, inWholePixels(name, values))];
}

const recordOf = (names: readonly string[], values: readonly unknown[]) =>
  Object.fromEntries(names.map((name, index) => [name, values[index]]));

/** Hosts other than Android and Qt expect whole pixels. */
const inWholePixels = (name: NoticeName, values: readonly unknown[]) =>
  name === 'doShowUserInputMenu'
    ? values.map((value) => (typeof value === 'number' ? Math.trunc(value) : value))
    : values;
