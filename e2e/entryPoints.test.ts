import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { FONT_FORMAT_NAMES, FONT_FORMATS } from '../src/model/properties/fontFormats.ts';
import { boundarySchema, relationshipSchema } from '../src/model/records/lineRecords.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { newRecord, toJsonText } from '../src/model/records/schema.ts';
import { idOf } from '../src/model/records/testing/fullMap.ts';
import { type EntryPointName, entryPoints } from '../src/shell/entryPoints/entryPoints.ts';
import { call, openNewMap, topicTexts } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** Their effects are outside the map, which doesn't change. */
const ELSEWHERE: readonly EntryPointName[] = [
  'coreExportAsync',
  'socialization',
  // Hosts may call it, but it does nothing.
  'change2DorISO',
];

const XML =
  '<ovm:mapDocument xmlns:ovm="urn:x" name="Embedded"><ovm:topics><ovm:topic text="One"/></ovm:topics></ovm:mapDocument>';

const seen = new Set<string>();

function use<T = unknown>(page: Page, name: EntryPointName, ...sent: unknown[]): Promise<T> {
  seen.add(name);
  return call<T>(page, name, ...sent);
}

function knownMap(): string {
  const map = mapOf('C\n  A\n    A1\n  B\nF', { name: 'Plan' });
  const [A, B, F, r, b] = ['A', 'B', 'F', 'r', 'b'].map(idOf);
  map.relationships.push(newRecord(relationshipSchema, { guid: r, ref1Id: A, ref2Id: F }));
  map.boundaries.push(newRecord(boundarySchema, { guid: b, parents: B ? [B] : [] }));
  for (const topic of map.topics) if (topic.guid === B && b) topic.boundaryIds.push(b);
  return toJsonText(mapSchema, map);
}

/** Opens a map with topics C, A, A1, B and F, a relationship r and a boundary b. */
async function openKnownMap(page: Page): Promise<void> {
  await openNewMap(page);
  await use(page, 'coreLoadMap', '{"skipShadows":true}', idOf('map'), 'unused', knownMap());
}

async function select(page: Page, name: string): Promise<void> {
  if (name) await use(page, 'function', 'selectItemByID', idOf(name));
  else await use(page, 'function', 'unSelectAll', '');
}

/** The stored map, without its libraries of pictures, which only grow. */
async function saved(page: Page): Promise<object> {
  const { mapIcons, mapImages, _metaobj_, ...map } = await use<Record<string, unknown>>(
    page,
    'coreSaveMapJSON',
  );
  return map;
}

type Item = { value: string };
const firstOf = async (page: Page, list: EntryPointName) =>
  (await use<{ items: Item[] }[]>(page, list))[0]?.items[0]?.value;

const edits: readonly (readonly [selected: string, name: EntryPointName, ...sent: unknown[]])[] = [
  ['A', 'addTopic'],
  ['A', 'addSibling'],
  ['A', 'addCallout'],
  ['A', 'submitTextThenAddTopicThenEnterUserInputMenuState', '', '1'],
  ['A', 'changeText', 'Other'],
  ['A', 'konstruktion', '{"nodes": [{"text": "x"}, {"text": "y"}]}'],
  ['A', 'modification', '{"text": "Other", "fillColor": "0x112233ff"}'],
  ['', 'addFloating'],
  ['A', 'addBoundary'],
  ['A', 'detachSelectedTopics'],
  ['A', 'deleteSelected'],
  ['A', 'cutSelected'],
  ['F', 'pasteSelected'],
  ['A', 'submitNotes', '<p>note</p>'],
  ['A', 'changeLinks', 'https://a.test'],
  ['A', 'changeTopicShape', '5'],
  ['b', 'changeBoundaryShape', '2'],
  ['r', 'changeRelationshipShape', '1'],
  ['r', 'changeRelationshipRef1PointShape', '2'],
  ['r', 'changeRelationshipRef2PointShape', '2'],
  ['A', 'changeImagePosition', '3'],
  ['A', 'changeIconPosition', '3'],
  ['A', 'changeImageFromUpload', idOf('upload'), 'png'],
  ['A', 'changeLineColor', '0x112233ff'],
  ['r', 'changeLineWidth', '3'],
  ['b', 'changeLinePattern', '2'],
  ['b', 'changeFillColor', '0x112233ff'],
  ['A', 'changeTieWidth', '2'],
  ['A', 'changeTieShape', '2'],
  ...FONT_FORMAT_NAMES.map((name) => {
    const others = { string: 'Georgia', number: '31', boolean: 'true' };
    const { entryPoint, usual } = FONT_FORMATS[name];
    return ['A', entryPoint, others[typeof usual as keyof typeof others]] as const;
  }),
  ['A', 'changeFontColor', '0x112233ff'],
  ['', 'changeMapStyle', '3'],
  ['', 'changeHasRainbowStyle', 'true'],
  ['', 'changeBgColor', '0x112233ff'],
  ['', 'changeBgImageFromUpload', idOf('upload'), 'png'],
  ['', 'changeBgImagePlacement', '2'],
  ['', 'changeBgIsTransformable', 'false'],
  ['', 'changeBgImageTransparency', '35'],
  ['', 'changeFgImageFromUpload', idOf('upload'), 'png'],
  ['', 'changeFgImageTransform', '2'],
  ['', 'changeFgIsTransformable', 'false'],
  ['', 'changeFgImageTransparency', '35'],
];

test('every edit changes the map, and undo gives it back', async () => {
  const { page } = product;
  await openKnownMap(page);
  /** Tries again until the map changes: changes are ignored while the pictures of an earlier one are loading. */
  const change = async (name: EntryPointName, ...sent: unknown[]) => {
    const before = await saved(page);
    const act = async () => {
      await use(page, name, ...sent);
      return saved(page);
    };
    await expect.poll(act, { message: name }).not.toEqual(before);
    return before;
  };
  const edit = async (selected: string, name: EntryPointName, ...sent: unknown[]) => {
    await select(page, selected);
    const before = await change(name, ...sent);
    await use(page, 'undo');
    expect.soft(await saved(page), `${name} undone`).toEqual(before);
    await use(page, 'redo');
    expect.soft(await saved(page), `${name} redone`).not.toEqual(before);
    await use(page, 'undo');
  };
  const image = await firstOf(page, 'getGroupedImages');
  const icon = await firstOf(page, 'getGroupedIcons');

  await select(page, 'A1');
  await use(page, 'copySelected');
  // The list of backgrounds loads when the page is idle, or when somebody asks for it.
  await expect.poll(() => firstOf(page, 'getGroupedBackgroundImages')).toBeTruthy();
  await change('changeBgImage', await firstOf(page, 'getGroupedBackgroundImages'));
  await change('changeFgImage', image);
  for (const [selected, name, ...sent] of edits) await edit(selected, name, ...sent);
  await edit('', 'changeBgImage', idOf(''));
  await edit('', 'changeFgImage', idOf(''));
  await edit('A', 'changeTopicImage', image);
  await edit('A', 'addIcon', icon);
  await change('addIcon', icon);
  await edit('A', 'removeOneIcon');
  await edit('A', 'removeAllIcons');
  await change('changeFontSize', '31');
  await edit('A', 'clearTextFormating');
  await edit('A', 'clearSelectedFormats');
});

test('questions about the selection, the map and its user have their answers', async () => {
  const { page } = product;
  await openKnownMap(page);
  const [A, r, b] = ['A', 'r', 'b'].map(idOf);
  const ask = async (selected: string, answers: Partial<Record<EntryPointName, unknown>>) => {
    await select(page, selected);
    for (const [name, answer] of Object.entries(answers)) {
      expect.soft(await use(page, name as EntryPointName), `${name} with ${selected}`).toEqual(answer);
    }
  };
  await ask('A', {
    getSelectedItemID: A,
    getLastSelectedTopicID: A,
    getLastSelectedBoundaryID: null,
    hasSelectedTopic: true,
    hasSelectedRelationship: false,
    getValueForNotes: '',
    getValueForLinks: '',
    getCustomProperties: [],
    getSelectionStates: expect.objectContaining({ onlyOneWithTie: true, text: 'A' }),
    getMenuShapes_States: expect.objectContaining({ t: true }),
    getMenuFont_States: expect.objectContaining({ bold: 'false' }),
    getMenuImage_States: expect.objectContaining({ topicsCount: 1, icons: 0, hasimg: false }),
  });
  await ask('r', {
    getLastSelectedTopicID: null,
    getLastSelectedRelationshipID: r,
    hasSelectedRelationship: true,
    getValueForNotes: null,
    getValueForLinks: null,
    getMenuLine_States: expect.objectContaining({ r: true, tieWidth: '4' }),
  });
  await ask('b', { getLastSelectedBoundaryID: b, hasSelectedBoundary: true });
  await ask('', {
    getSelectedItemID: null,
    getMenuBG_States: expect.objectContaining({ m: true, hasbg: false }),
    getActiveMapKey: idOf('map'),
    getActiveMapInstanceId: idOf('map'),
    getActiveMapSuggestedName: 'C',
    getActiveMapName: 'Plan',
    getCollaborators: null,
    getNewGuid: expect.stringMatching(/^[\da-f-]{36}$/),
    stackIsOnZero: true,
    keepsUnsaved: true,
    droppedByDiscard: 'nothing',
    isDemoUser: false,
    isAnonymousUser: false,
    coreSaveMap: expect.stringContaining('"name":"Plan"'),
    coreSaveStyle: expect.stringContaining('topicStyles'),
  });
  expect(await use(page, 'getMapStyles')).toHaveLength(28);
  expect(await use(page, 'checkUrl', 'a.test')).toBe(-1);
  expect(await use(page, 'externResourceIsReady', 'key', 'image', '')).toBe(false);
  await use(page, 'setActiveMapName');
  expect(await use(page, 'getActiveMapName')).toBe('MyMap');
  // Recorded views are no edits, but they are worth saving.
  await use(page, 'presentationCapture');
  expect(await use(page, 'stackIsOnZero')).toBe(false);
});

test('a slider shows every value and leaves one step; two selected items are joined', async () => {
  const { page } = product;
  await openKnownMap(page);
  const before = await saved(page);
  for (const side of ['Bg', 'Fg'] as const) {
    await use(page, `start${side}ImageTransparency`);
    for (const value of [10, 20, 30]) await use(page, `preview${side}ImageTransparency`, value);
    await use(page, `change${side}ImageTransparency`, 30);
  }
  expect(await use(page, 'getMenuBG_States')).toMatchObject({
    bgimageTransparency: '30',
    fgimageTransparency: '30',
  });
  await use(page, 'function', 'selectAll', '0,0,0');
  await use(page, 'undo');
  await use(page, 'undo');
  expect(await saved(page)).toEqual(before);
  expect(await use(page, 'stackIsOnZero')).toBe(true);

  await openNewMap(page);
  await use(page, 'addTopic');
  await use(page, 'function', 'selectAll', '1,0,0');
  await use(page, 'addRelationship');
  expect(await saved(page)).toMatchObject({ relationships: [{}] });
});

test('the view is rotated, skewed, zoomed and reset', async () => {
  const { page } = product;
  await openKnownMap(page);
  /** Where the central topic stands in the page. */
  const place = async () => {
    await use(page, 'render');
    const picture = await page.locator('#myCanvas').screenshot();
    return picture.toString('base64');
  };
  await use(page, 'viewCenter');
  let last = await place();
  for (const [name, ...sent] of [
    ['viewZoom', '2'],
    ['viewRotate', '15'],
    ['viewSkewX', '200'],
    ['viewResetSkewRotate'],
    ['viewReset'],
    ['viewCenter'],
    ['skipShadows', 'false'],
  ] as const) {
    await use(page, name, ...sent);
    const now = await place();
    expect.soft(now, name).not.toBe(last);
    last = now;
  }
});

test('maps come from hosts, files and the page itself, and leave as files', async () => {
  const { page } = product;
  await openKnownMap(page);
  await use(page, 'coreImport', 'none', 'key', 'Foreign', 'text');
  await page.getByText('this file cannot be read').waitFor();
  expect(await use(page, 'getActiveMapName')).toBe('Plan');
  await page.locator('#overlay-constraintFrame .close').click();

  const png = await use<string>(page, 'coreExport', 'IMAGE', '300', '200');
  const header = Buffer.from(png, 'base64');
  expect([header.toString('latin1', 1, 4), header.readUInt32BE(16), header.readUInt32BE(20)]).toEqual([
    'PNG',
    300,
    200,
  ]);
  const download = page.waitForEvent('download');
  await use(page, 'webExport', 'thumb');
  expect((await download).suggestedFilename()).toBe('Plan.png');
  const refusal = page.waitForEvent('dialog');
  const tooLarge = use(page, 'webExport', 'image', '99999', '99999');
  await (await refusal).accept();
  await tooLarge;
  expect(await use(page, 'coreExport', 'image', '99999', '99999')).toBeNull();

  const file = await page.request.post('/Editor/SaveAsAnonymous?mapKey=k', { data: knownMap() });
  const { base64 } = await file.json();
  await use(page, 'coreNewMap', '{}', idOf('new'), 'Fresh');
  expect(await topicTexts(page)).toEqual([undefined]);
  await use(page, 'coreOpenAsMap', 'From a file', 'k', JSON.stringify({ base64, name: 'From a file' }));
  await expect.poll(() => page.title()).toBe('From a file');
  expect(await topicTexts(page)).toHaveLength(5);

  await page.evaluate((xml) => Object.assign(globalThis, { tessaly_global_64: btoa(xml) }), XML);
  await use(page, 'coreLoadFileToLoad');
  expect(await use(page, 'getActiveMapName')).toBe('Embedded');
  expect(await topicTexts(page)).toContain('One');
});

test('a saved map has the text that is being typed, and whoever types it notices nothing', async () => {
  const { page } = product;
  await openKnownMap(page);
  await select(page, 'A');
  await page.keyboard.type('Gar');
  const texts = async () => (await topicTexts(page)).join(' ');
  expect(await texts()).toBe('C F Gar B A1');
  await page.keyboard.type('den');
  await page.keyboard.press('Enter');
  expect(await texts()).toBe('C F Garden B A1');
  await use(page, 'undo');
  expect(await texts()).toBe('C F A B A1');
});

test('calls for a native host do nothing on a plain page, and the map can be blocked', async () => {
  const { page } = product;
  await openKnownMap(page);
  for (const name of [
    'externalDoSaveAndGoBack',
    'externalDoDiscardAndGoBack',
    'externalGetResourceBySendingBack',
    'doCloseKeyboard',
    'doShowNativeNotes',
    'enterBlockedState',
    'leaveBlockedState',
    'machinaQuit',
    'submitText',
    'enterUserInputMenuState',
    'enterMultiSimpleSelectState',
    'globalPresentationEnter',
    'globalPresentationLeave',
    'presentationEnter',
    'presentationStop',
    'presentationLeave',
    'presentationClear',
    'presentation3DClear',
    'presentationPlay',
    'focusLensEnter',
    'focusLensLeave',
    'creationEnter',
    'creationLeave',
    'editImage',
    'presentation3DEnter',
    'presentation3DLeave',
    'presentation3DCapture',
    'presentation3DPlay',
    'presentation3DStop',
    ...ELSEWHERE,
  ] as const) {
    const before = await saved(page);
    expect.soft((await use(page, name, 'text')) ?? undefined, name).toBeUndefined();
    expect.soft(await saved(page), name).toEqual(before);
  }
  expect(await use(page, 'playAudio', 'true')).toContain('A1');
});

test('a map that is loaded while the map is blocked is blocked, too', async () => {
  const { page } = product;
  await openNewMap(page);
  await use(page, 'enterBlockedState');
  await use(page, 'coreLoadMap', '{}', idOf('map'), '', knownMap());
  await select(page, '');
  type Place = Record<'x' | 'y' | 'w', number>;
  const { x, y, w } = await use<Place>(page, 'function', 'getCentralTopicGeometry', '');
  await page.mouse.click(x + 5, y + 5);
  expect(await use(page, 'hasSelectedTopic')).toBe(false);
  await use(page, 'leaveBlockedState');
  // Far enough away to be no double click.
  await page.mouse.click(x + w - 5, y + 5);
  expect(await use(page, 'hasSelectedTopic')).toBe(true);
});

test('the page stores the map and leaves it', async () => {
  const { page } = product;
  await openNewMap(page);
  await use(page, 'addTopic');
  await use(page, 'webSaveMap', 'true');
  await page.waitForURL('**/UserSpace/Index');
  await openNewMap(page);
  await use(page, 'webCleanMap');
  await page.waitForURL('**/UserSpace/Index');
});

test('every entry point was called by one of these tests', () => {
  const missing = entryPoints.map(([name]) => name).filter((name) => !seen.has(name));
  expect(missing).toEqual([]);
});
