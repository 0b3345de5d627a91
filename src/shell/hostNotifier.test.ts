import { beforeEach, expect, test } from 'vitest';
import { type HostNotices, HostNotifier, type HostScope, type NoticeName } from './hostNotifier.ts';

/** What each notice is sent with, then what arrives on iOS and on Windows; Android and Qt get the values as they are. */
const NOTICES: {
  [N in NoticeName]: [values: HostNotices[N], iOS: unknown, windows: [string, string, object] | null];
} = {
  onError: [
    ['Oops', 'a.js', 7, 'Error'],
    { message: 'Oops', url: 'a.js', line: 7, msg: 'Error' },
    ['Onerror', 'ErrorClass', { message: 'Oops', url: 'a.js', line: 7, msg: 'Error' }],
  ],
  debugWrite: [['note'], 'note', ['DebugWrite', 'DebugClass', { message: 'note' }]],
  alert: [['Stop'], 'Stop', ['Alert', 'AlertClass', { message: 'Stop' }]],
  debugBreak: [[], '', ['DebugBreak', 'DebugBreakClass', {}]],
  doShowUserInputMenu: [
    [10.7, 20.2, 'text', true],
    { x: 10, y: 20, text: 'text', sel: 1 },
    ['DoShowUserInputMenu', 'DoShowUserInputMenuClass', { x: 10, y: 20, text: 'text', sel: true }],
  ],
  doShowNativeNotes: [['<p>'], '<p>', ['DoShowNativeNotes', 'DoShowNativeNotesClass', { notes: '<p>' }]],
  doCloseKeyboard: [[], '', ['DoCloseKeyboard', 'DoCloseKeyboardClass', {}]],
  doSaveAndGoBack: [[], '', ['DoSaveAndGoBack', 'DoSaveAndGoBackClass', {}]],
  doDiscardAndGoBack: [[], '', ['DoDiscardAndGoBack', 'DoDiscardAndGoBackClass', {}]],
  onProgramReady: [[], '', ['OnProgramReady', 'object', {}]],
  onCreateMap: [['{}'], '{}', ['OnCreateMap', 'OnCreateMapClass', { json: '{}' }]],
  onMapLoaded: [[], '', ['OnMapLoaded', 'object', {}]],
  onTopicLinkClick: [['u'], 'u', ['OnTopicLinkClick', 'OnTopicLinkClickClass', { url: 'u' }]],
  onInputTextDismissed: [[], '', ['OnInputTextDismissed', 'object', {}]],
  getResourceBySendingBack: [
    ['k', 'icon'],
    { key: 'k', type: 'icon' },
    ['GetResourceBySendingBack', 'GetResourceBySendingBackClass', { key: 'k', type: 'icon' }],
  ],
  onAsyncExportReady: [
    ['HTML', '1', '<p>'],
    { exportType: 'HTML', id: '1', content: '<p>' },
    ['OnAsyncExportReady', 'OnAsyncExportReadyClass', { exportType: 'HTML', id: '1', content: '<p>' }],
  ],
  onSelectionChanged: [[{ count: 1 }], { count: 1 }, null],
  onPropertyChanged: [[{ color: 'ff' }], { color: 'ff' }, null],
  onTapOnMap: [[], '', ['OnTapOnMap', 'OnTapOnMapClass', {}]],
};
const names = Object.keys(NOTICES) as NoticeName[];

let heard: unknown[] = [];
beforeEach(() => {
  heard = [];
});

const hostObject = (host: string) =>
  new Proxy(
    {},
    {
      get:
        (_, method) =>
        (...values: unknown[]) =>
          heard.push([host, method, ...values]),
    },
  );
const handlers = new Proxy(
  {},
  { get: (_, name) => ({ postMessage: (message: unknown) => heard.push([name, message]) }) },
);
const scope: HostScope = {
  externalAndroid: hostObject('android'),
  externalQt: hostObject('qt'),
  webkit: { messageHandlers: handlers },
  external: { notify: (text) => heard.push(JSON.parse(text)) },
  open: (...values) => heard.push(['open', ...values]),
};

const PLAIN = { android: false, Qt: false, iOS: false, winrt: false, isInWebView: false };
const hostOf = (flags: Partial<typeof PLAIN>, on = scope) => new HostNotifier({ ...PLAIN, ...flags }, on);

test.each(names)('%s reaches each kind of host in its own form', (name) => {
  const [values, iOS, windows] = NOTICES[name];
  // The types of name and values match, since both come from the same row of the table.
  const send = (host: HostNotifier) => host.send(name, ...(values as HostNotices[typeof name]));
  const both = windows
    ? [
        ['android', name, ...values],
        ['qt', name, ...values],
      ]
    : [];
  send(hostOf({ android: true, iOS: true, winrt: true }));
  send(hostOf({ Qt: true, iOS: true }));
  expect(heard).toEqual(both);

  heard = [];
  send(hostOf({ iOS: true, winrt: true }));
  expect(heard).toEqual([[name, iOS]]);

  heard = [];
  send(hostOf({ winrt: true }));
  expect(heard).toEqual(windows ? [{ met: windows[0], typ: windows[1], obj: windows[2] }] : []);

  heard = [];
  send(hostOf({}));
  expect(heard).toEqual([]);
});

test('a new map reaches Windows hosts first, and without an envelope', () => {
  hostOf({ android: true, winrt: true }).sendNewMap('{"met":"OnCreateMap"}');
  hostOf({ android: true }).sendNewMap('{}');
  expect(heard).toEqual([{ met: 'OnCreateMap' }, ['android', 'onCreateMap', '{}']]);
});

test('other programs tell Windows hosts what no notice covers', () => {
  hostOf({ winrt: true }).notify('Mine', 'MineClass', { a: 1 });
  hostOf({ iOS: true }).notify('Mine', 'MineClass', { a: 1 });
  expect(heard).toEqual([{ met: 'Mine', typ: 'MineClass', obj: { a: 1 } }]);
});

test('links open in a window that cannot reach the editor, and in a host through the host', () => {
  hostOf({}).openLink('https://a.test');
  hostOf({ isInWebView: true, Qt: true }).openLink('https://a.test');
  expect(heard).toEqual([
    ['open', 'https://a.test', '_blank', 'noopener'],
    ['qt', 'onTopicLinkClick', 'https://a.test'],
  ]);
});

test('only Android and Qt hosts say whether a link opens', () => {
  const answers = [{ android: true }, { iOS: true }, { winrt: true }, {}].map((flags) =>
    hostOf(flags).checkUrl('u'),
  );
  expect(answers).toEqual([1, 1, -1, -1]);
  const refusing = { ...scope, externalQt: { checkUrl: () => false } };
  expect(hostOf({ Qt: true }, refusing).checkUrl('u')).toBe(0);
});

test('a host that lacks what it has promised is an error', () => {
  for (const flags of [{ android: true }, { iOS: true }, { winrt: true }]) {
    expect(() => hostOf(flags, { open: () => null }).send('onMapLoaded')).toThrow('The native host has no');
  }
});
