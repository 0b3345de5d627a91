import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { base64urlsafe } from '../src/foundation/texts/codecs.ts';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { toJsonText } from '../src/model/records/schema.ts';
import { idOf } from '../src/model/records/testing/fullMap.ts';
import { dropAddress, dropPicture } from './testing/drop.ts';
import { call, openNewMap, topicTexts, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

type Notice = [name: string, ...values: unknown[]];

/** Stands for the native hosts of all systems, and notes the notices that it gets. The page's settings choose the system. */
function recordNotices(): void {
  const heard: Notice[] = [];
  const recorder = (channel: string) =>
    new Proxy(
      {},
      {
        get:
          (_, name: string) =>
          (...values: unknown[]) =>
            void heard.push([`${channel} ${name}`, ...values]),
      },
    );
  const handlers = new Proxy(
    {},
    {
      get: (_, name: string) => ({
        postMessage: (message: unknown) => void heard.push([`iOS ${name}`, message]),
      }),
    },
  );
  Object.assign(globalThis, {
    heard,
    externalAndroid: recorder('Android'),
    externalQt: recorder('Qt'),
    webkit: { messageHandlers: handlers },
  });
  Object.assign(window.external, {
    notify(text: string) {
      const { met, obj } = JSON.parse(text);
      heard.push([`Windows ${met}`, obj]);
    },
  });
}

/** What the host has heard since it was last asked. */
const heard = (page: Page): Promise<Notice[]> =>
  page.evaluate(() => Reflect.get(globalThis, 'heard').splice(0));

/** Opens the editor and waits until it has told the host that it is ready, and nothing else. */
async function openInHost(page: Page, flags: object, ready: Notice): Promise<void> {
  await page.addInitScript(recordNotices);
  // A host brings its own settings.
  await page.route('**/scripts/profileAndroid.js', async (route) => {
    const script = await (await route.fetch()).text();
    await route.fulfill({
      contentType: 'text/javascript',
      body: `${script};Object.assign(orvella, ${JSON.stringify(flags)})`,
    });
  });
  await page.goto('/host.html');
  await page.waitForSelector('body[data-ready=true]');
  await expect.poll(() => heard(page)).toEqual([ready]);
}

const NO_HOST = { android: false, iOS: false, Qt: false, winrt: false };

test('an Android host opens its maps, and gets all its notices', async () => {
  const { page, errors } = product;
  await openInHost(page, {}, ['Android onProgramReady']);
  expect(await call(page, 'stackIsOnZero')).toBe(true);
  expect(await call(page, 'getActiveMapKey')).toBe('');
  // No tool has anything to work on.
  expect(await page.locator('#controls').getByRole('button').count()).toBe(0);

  const id = '6BA7B810-9DAD-11D1-80B4-00C04FD430C8';
  // In one go, so that the notice of the new map includes its first change.
  await page.evaluate((guid) => {
    const core = (name: string, ...sent: string[]) =>
      Reflect.get(globalThis, `orvella_backend_${name}`)(...sent);
    core('coreNewMap', '{"skipShadows":true}', guid, 'From the host');
    core('addTopic');
  }, id);
  await expect.poll(() => page.evaluate(() => Reflect.get(globalThis, 'heard').length)).toBe(2);
  const [textInput, [notice, json] = ['']] = await heard(page);
  // Phones name a new topic at once.
  expect(textInput).toEqual([
    'Android doShowUserInputMenu',
    expect.any(Number),
    expect.any(Number),
    expect.any(String),
    true,
  ]);
  expect(notice).toBe('Android onCreateMap');
  expect(json).toMatch(/^\{"met":"OnCreateMap","typ":"","obj":"",/);
  expect(JSON.parse(String(json))).toMatchObject({
    guid: id.toLowerCase(),
    name: 'From the host',
    topics: [{}, {}],
  });
  await call(page, 'submitTextThenAddTopicThenEnterUserInputMenuState', 'First', '1');
  // Without a text, the input is cancelled, and the topic keeps its own text.
  await call(page, 'submitText');
  expect(await topicTexts(page)).toEqual([undefined, 'First', undefined]);
  expect((await heard(page)).map(([name]) => name)).toEqual([
    ...['Android doShowUserInputMenu', 'Android onInputTextDismissed'],
    ...['Android doShowUserInputMenu', 'Android onInputTextDismissed'],
  ]);

  const map = toJsonText(mapSchema, mapOf('Größe\n  ÿþ?>'));
  await call(page, 'coreLoadMap', '{}', idOf('loaded'), 'unused', base64urlsafe.encodeAndroid(map));
  expect(await topicTexts(page)).toEqual(['Größe', 'ÿþ?>']);
  expect(await call(page, 'getActiveMapInstanceId')).toBe(idOf('loaded'));
  await call(page, 'externalDoDiscardAndGoBack');
  await call(page, 'externalDoSaveAndGoBack');
  await call(page, 'doCloseKeyboard');
  await call(page, 'doShowNativeNotes', '<p>note</p>');
  await call(page, 'externalGetResourceBySendingBack', 'a.png', 'libImage');
  expect(await heard(page)).toEqual([
    ['Android onMapLoaded'],
    ['Android doDiscardAndGoBack'],
    ['Android doSaveAndGoBack'],
    ['Android doCloseKeyboard'],
    ['Android doShowNativeNotes', '<p>note</p>'],
    ['Android getResourceBySendingBack', 'a.png', 'libImage'],
  ]);

  const alert = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.dismiss();
    return dialog.message();
  });
  await page.evaluate(() => setTimeout(() => Reflect.get(globalThis, 'notThere').call()));
  const text = await alert;
  expect(await heard(page)).toEqual([
    ['Android onError', expect.any(String), expect.any(String), expect.any(Number), text],
  ]);
  await expect.poll(() => errors).toHaveLength(1);
  errors.length = 0;
});

test.each([
  ['Qt', { Qt: true }, ['Qt onProgramReady'], ['Qt onMapLoaded']],
  ['Windows', { winrt: true }, ['Windows OnProgramReady', {}], ['Windows OnMapLoaded', {}]],
] satisfies [string, object, Notice, Notice][])(
  "a %s host hears of its map; selections and colours are the page's own business",
  async (_, flags, ready, loaded) => {
    const { page } = product;
    await openInHost(page, { ...NO_HOST, ...flags }, ready);
    await call(page, 'coreLoadMap', '{}', idOf('map'), '', toJsonText(mapSchema, mapOf('C\n  A')));
    await call(page, 'function', 'unSelectAll', '');
    await call(page, 'changeBgColor', '0x112233ff');
    expect(await heard(page)).toEqual([loaded]);
  },
);

test('an iOS host draws the toolbars, so it hears of every selection and of the colour behind the map', async () => {
  const { page } = product;
  await openInHost(page, { ...NO_HOST, iOS: true }, ['iOS onProgramReady', '']);
  await call(page, 'coreLoadMap', '{}', idOf('map'), '', toJsonText(mapSchema, mapOf('C\n  A')));
  await heard(page);
  await call(page, 'function', 'selectItemByID', idOf('A'));
  expect(await heard(page)).toEqual([
    ['iOS onSelectionChanged', expect.objectContaining({ count: 0, onlyMap: true })],
    ['iOS onSelectionChanged', expect.objectContaining({ count: 1, text: 'A' })],
  ]);
  await call(page, 'changeBgColor', '0x112233ff');
  await call(page, 'render');
  expect((await heard(page)).at(-1)).toEqual(['iOS onPropertyChanged', { color: '112233ff' }]);
});

test.each([
  ['Android', { android: true }, [expect.any(Number), expect.any(Number), 'K', false]],
  ['Qt', { Qt: true }, [expect.any(Number), expect.any(Number), 'K', false]],
  ['iOS', { iOS: true }, [expect.objectContaining({ text: 'K', sel: 0 })]],
  ['Windows', { winrt: true }, [expect.objectContaining({ text: 'K', sel: false })]],
])('%s hosts get the letter with which a text is begun on the map', async (_, flags, request) => {
  const { page } = product;
  await openInHost(page, { ...NO_HOST, ...flags }, expect.anything());
  await call(page, 'coreNewMap', '{}', idOf('map'), 'Trip');
  await page.keyboard.press('Shift+K');
  expect(await heard(page)).toContainEqual([expect.stringMatching(/doShowUserInputMenu/i), ...request]);
  await call(page, 'submitText', 'Kiosk');
  expect(await topicTexts(page)).toEqual(['Kiosk']);
});

test("a page's own text box gets that letter too, however late it opens", async () => {
  const { page } = product;
  await openNewMap(page);
  await page.evaluate(() => {
    const box = document.body.appendChild(document.createElement('input'));
    const open = (text: string, selectsAll: boolean) => {
      box.value = text;
      box.focus();
      if (selectsAll) box.select();
    };
    Reflect.get(globalThis, 'orvella').frontend.triggerUserInputMenu = (...sent: unknown[]) =>
      setTimeout(open, 0, sent[3], sent[4]);
  });
  await page.keyboard.press('Shift+K');
  const box = page.locator('body > input:focus');
  await box.waitFor();
  await page.keyboard.type('iosk');
  expect(await box.inputValue()).toBe('Kiosk');
});

test.each([
  ['mouse', { hasTouch: false }],
  ['finger', { userAgent: 'Android', hasTouch: true, isMobile: true }],
])(
  "what is typed in a page's own text box arrives after a press of the %s, also a moment later",
  async (_, device) => {
    const context = await product.newContext({ ...device, reducedMotion: 'reduce' });
    const page = await context.newPage();
    await openNewMap(page);
    await page.evaluate(() => {
      const box = document.body.appendChild(document.createElement('input'));
      const submit = (text: string) => Reflect.get(globalThis, 'orvella_backend_submitText')(text);
      box.addEventListener('blur', () => setTimeout(submit, 50, box.value));
      Reflect.get(globalThis, 'orvella').frontend.triggerUserInputMenu = (...sent: unknown[]) => {
        box.value = String(sent[3]);
        box.select();
      };
    });
    const press = (selector: string, x = 15, y = 15) =>
      page[device.hasTouch ? 'tap' : 'click'](selector, { position: { x, y } });
    const write = async (text: string) => {
      await call(page, 'enterUserInputMenuState');
      await page.keyboard.type(text);
    };
    await write('Garden');
    await press('#myCanvas', 300, 100);
    await expect.poll(() => topicTexts(page)).toEqual(['Garden']);
    await call(page, 'function', 'selectCentralTopic', '');
    await write('Orchard');
    await press('#icon_submenu_topic');
    await press('#sub-topic');
    await expect.poll(() => topicTexts(page)).toEqual(['Orchard', undefined]);
  },
);

/** Acts as native hosts do: the text is in a field of their own, and comes a moment after the editor has ended the input. */
function answerLate(): void {
  let field: unknown = '';
  const submit = (text: unknown) => Reflect.get(globalThis, 'orvella_backend_submitText')(text);
  const heard: Notice[] = Reflect.get(globalThis, 'heard');
  heard.push = ([name, ...values]) => {
    if (/doShowUserInputMenu/i.test(name)) field = values[2] ?? Reflect.get(Object(values[0]), 'text');
    if (/onInputTextDismissed/i.test(name)) setTimeout(submit, 0, field);
    return 0;
  };
  Object.assign(globalThis, {
    typeInHost(text: string) {
      field = text;
    },
  });
}

test.each([
  ['an Android', { android: true }],
  ['a Qt', { Qt: true }],
  ['an iOS', { iOS: true }],
  ['a Windows', { winrt: true }],
])('what is typed in the field of %s host survives a tap on every tool', async (_, flags) => {
  const context = await product.newContext({ hasTouch: true, reducedMotion: 'reduce' });
  const page = await context.newPage();
  await openInHost(page, { ...NO_HOST, ...flags }, expect.anything());
  await page.evaluate(answerLate);
  const map = toJsonText(mapSchema, mapOf('C\n  A'));
  await call(
    page,
    'coreLoadMap',
    '{}',
    idOf('map'),
    '',
    'android' in flags ? base64urlsafe.encodeAndroid(map) : map,
  );
  const select = () => call(page, 'function', 'selectItemByID', idOf('A'));
  const type = async (text: string) => {
    await select();
    await call(page, 'enterUserInputMenuState');
    await page.evaluate((typed) => Reflect.get(globalThis, 'typeInHost')(typed), text);
  };
  const arrives = (text: string) =>
    expect
      .poll(async () => {
        await select();
        return call(page, 'function', 'getSelectedTopicText', '');
      })
      .toMatchObject({ text });
  const tools = await page.locator('button.tool:visible').evaluateAll((all) => all.map(({ id }) => id));
  // An iOS host has tools of its own for the selection.
  expect(tools.includes('icon_notes')).toBe(!('iOS' in flags));
  for (const tool of tools) {
    await type(tool);
    await page.tap(`#${tool}`);
    await arrives(tool);
    // Its panel may still load.
    await waitUntilReady(page);
    await page.keyboard.press('Escape');
  }
  // Hosts with toolbars of their own call these commands, which open the next input at once.
  for (const command of ['addTopic', 'addSibling', 'addCallout', 'addFloating'] as const) {
    await type(command);
    await call(page, command);
    await arrives(command);
  }
});

test('what a host sets up on the page before it opens a map gets keys first, and takes nothing from the mouse', async () => {
  const { page } = product;
  await openInHost(page, {}, ['Android onProgramReady']);
  await page.evaluate(() => {
    Object.assign(Reflect.get(globalThis, 'orvella'), { thor: () => {} });
    window.addEventListener('keydown', (event) => event.key === 'Delete' && event.preventDefault());
  });
  const map = toJsonText(mapSchema, mapOf('C\n  A'));
  await call(page, 'coreLoadMap', '{}', idOf('map'), 'unused', base64urlsafe.encodeAndroid(map));
  await call(page, 'function', 'selectItemByID', idOf('A'));
  await page.keyboard.press('Delete');
  expect(await topicTexts(page)).toEqual(['C', 'A']);
  const { x, y, w } = await call<Record<'x' | 'y' | 'w', number>>(
    page,
    'function',
    'getSelectedItemGeometry',
  );
  await page.mouse.move(x + w / 2, y + 100);
  await page.mouse.move(x + w + 15, y - 15, { steps: 5 });
  const menu = () => call<{ ok: number }>(page, 'function', 'getQuickMenuGeometry');
  await expect.poll(async () => (await menu()).ok).toBe(1);
});

test('a host can handle drops and pastes and say whether the device is a mobile one, and its last settings count', async () => {
  const { page, context } = product;
  // As a script of the host's page does.
  await page.addInitScript(() =>
    document.addEventListener('DOMContentLoaded', () => {
      const orvella = Reflect.get(globalThis, 'orvella');
      orvella.hidePresentation = false;
      const { core } = orvella;
      const { manipulator, research } = core;
      const hear = (...notice: unknown[]) => Reflect.get(globalThis, 'heard').push(notice);
      research.onDroppedHandler = (kind: string, value: string) => hear(kind, value);
      manipulator.onPasteFromClipboard = ({ text }: { text: string }) => hear('pasted', text);
      core.isMobile = { any: () => true };
    }),
  );
  // Some hosts don't mention the page's services in their settings.
  await openInHost(page, { core: null }, ['Android onProgramReady']);
  expect(await page.locator('body.mobile').count()).toBe(1);
  expect(await page.locator('#icon_presentation').count()).toBe(1);
  await dropAddress(await context.newCDPSession(page), 'https://a.example/', { x: 200, y: 500 });
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'text');
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  });
  await expect
    .poll(() => heard(page))
    .toEqual([
      ['link', 'https://a.example/'],
      ['pasted', 'text'],
    ]);
});

test('without a service, a picture from the web becomes a link, and no message blames the connection', async () => {
  const { page, context } = product;
  await openInHost(page, {}, ['Android onProgramReady']);
  await page.route('**/Editor/**', (route) => route.abort());
  await call(page, 'coreNewMap', '{}', idOf('map'), 'Trip');
  await dropAddress(await context.newCDPSession(page), 'https://a.example/cat.png', { x: 200, y: 500 });
  const message = page.locator('#overlay-constraintFrame');
  await expect.poll(() => message.innerText()).toContain('added as a link. Pictures from the web cannot');
  expect(await call(page, 'coreSaveMap', 'false')).toContain('https://a.example/cat.png');
});

test('without a service, a map keeps the pictures that are dropped on it, also when the host has saved it', async () => {
  const { page, context } = product;
  await openInHost(page, {}, ['Android onProgramReady']);
  await page.waitForLoadState('networkidle');
  // The editor's own files can't be reached any more, either.
  await page.route('**', (route) => route.abort());
  await call(page, 'coreNewMap', '{}', idOf('map'), 'Trip');
  await dropPicture(await context.newCDPSession(page), { x: 200, y: 500 });
  const saved = () => call<string>(page, 'coreSaveMap', 'false');
  await expect.poll(saved).toContain('data:image/png;base64,');
  const { topics } = JSON.parse(await saved());
  expect(topics[1]).toMatchObject({ imageId: expect.any(String) });
  expect(topics[1].text).toBeFalsy();
});

test('the host of the documentation opens a map, takes texts beside their topics, and keeps it', async () => {
  const context = await product.newContext({ hasTouch: true });
  const page = await context.newPage();
  // As if the files were beside those of the editor: with the same content security policy.
  const { 'content-security-policy': policy = '' } = (await page.request.get('/host.html')).headers();
  await page.route('**/smallestHost.*', async (route) => {
    const file = new URL(route.request().url()).pathname;
    const contentType = file.endsWith('.js') ? 'text/javascript' : 'text/html';
    const body = await readFile(`docs${file}`, 'utf8');
    await route.fulfill({
      headers: { 'content-type': contentType, 'content-security-policy': policy },
      body,
    });
  });
  const texts = async () => {
    await page.goto('/smallestHost.html');
    const editor = page.frameLocator('#editor');
    await editor.locator('body[data-ready=true]').waitFor();
    const frame = page.frames()[1];
    const saved = () => frame?.evaluate(() => Reflect.get(globalThis, 'orvella_backend_coreSaveMapJSON')());
    await expect.poll(saved).toBeTruthy();
    return (await saved()).topics.map(({ text }: { text?: string }) => text);
  };
  expect(await texts()).toEqual([undefined]);
  const field = page.locator('#text');
  const { width, height } = page.viewportSize() ?? { width: 0, height: 0 };
  await page.mouse.dblclick(width / 2, height / 2);
  await field.waitFor();
  // When the view has glided there, the field lies on the topic.
  const hit = async () => {
    const box = await field.boundingBox();
    const [x, y] = box ? [box.x + box.width / 2, box.y + box.height / 2] : [0, 0];
    return page
      .frames()[1]
      ?.evaluate(
        (place) => Reflect.get(globalThis, 'orvella_backend_function')('hitTest', place),
        `${Math.round(x)},${Math.round(y)}`,
      );
  };
  await expect.poll(hit).toMatchObject({ itemType: 1 });
  await page.keyboard.type('Größe');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Save' }).click();
  expect(await texts()).toEqual(['Größe']);
  await page.mouse.dblclick(width / 2, height / 2);
  await field.waitFor();
  await page.keyboard.type('Höhe');
  await page.frameLocator('#editor').locator('#fit_center').tap();
  await field.waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: 'Save' }).click();
  expect(await texts()).toEqual(['Höhe']);
  // An imported file is a new map, and takes no other one's place.
  const frame = () => page.frames()[1] ?? page;
  await call(frame(), 'coreImport', 'txt', '', 'Imported', 'Länge');
  await page.getByRole('button', { name: 'Save' }).click();
  expect(await texts()).toContain('Länge');
  const kept = () => page.evaluate(() => Object.values(localStorage).join());
  expect(await kept()).toContain('Höhe');
  // Nor does it when another map is open by the time that the host gets the new one.
  const id = await call(frame(), 'getActiveMapKey');
  const map = base64urlsafe.encodeAndroid(await call<string>(frame(), 'coreSaveMap', 'false'));
  await frame().evaluate(
    (reopened) => {
      const core = (name: string, ...sent: unknown[]) =>
        Reflect.get(globalThis, `orvella_backend_${name}`)(...sent);
      core('coreImport', 'txt', '', 'Imported', 'Breite');
      core('coreLoadMap', '{}', ...reopened);
    },
    [id, '', map],
  );
  await expect.poll(kept).toContain('Breite');
  expect(await texts()).toContain('Länge');
  // Who runs out of space hears of it.
  await page.evaluate(() => {
    for (let size = 2 ** 23; size >= 1; size /= 2)
      try {
        localStorage.setItem(`photos ${size}`, 'x'.repeat(size));
      } catch {}
  });
  await call(frame(), 'addTopic');
  const told = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.dismiss();
    return dialog.message();
  });
  await page.getByRole('button', { name: 'Save' }).click();
  expect(await told).toContain('no room left');
});
