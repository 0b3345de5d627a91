import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { newRecord, toJsonText } from '../src/model/records/kit.ts';
import { boundarySchema, relationshipSchema } from '../src/model/records/lineRecords.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { idOf } from '../src/model/records/testing/fullMap.ts';
import { type EntryPointName, entryPoints } from '../src/shell/entryPoints.ts';
import { call, openNewMap } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** Their commands are still to come, so they must leave the map as it is. */
const LATER: readonly EntryPointName[] = [
  'coreExportAsync',
  'playAudio',
  'editImage',
  'socialization',
  'modification',
  'konstruktion',
  'presentationPlay',
  'focusLensEnter',
  'focusLensLeave',
  'creationEnter',
  'creationLeave',
  'presentation3DEnter',
  'presentation3DLeave',
  'presentation3DCapture',
  'presentation3DPlay',
  'presentation3DStop',
  'enterMultiSimpleSelectState',
  'enterUserInputMenuState',
  'changeText',
  'submitTextThenAddTopicThenEnterUserInputMenuState',
  // It has never done anything.
  'change2DorISO',
];

const seen = new Set<string>(LATER);

function use<T = unknown>(page: Page, name: EntryPointName, ...sent: unknown[]): Promise<T> {
  seen.add(name);
  return call<T>(page, name, ...sent);
}

const MAP = toJsonText(
  mapSchema,
  mapOf('C\n  A\n    A1\n  B\nF', {
    name: 'Plan',
    relationships: [newRecord(relationshipSchema, { guid: idOf('r'), ref1Id: idOf('A'), ref2Id: idOf('F') })],
    boundaries: [newRecord(boundarySchema, { guid: idOf('b'), parents: [idOf('B')] })],
  }),
);

/** Opens a map with topics C, A, A1, B and F, a relationship r and a boundary b. */
async function openKnownMap(page: Page): Promise<void> {
  await openNewMap(page);
  await use(page, 'coreLoadMap', '{"skipShadows":true}', idOf('map'), 'unused', MAP);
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
  ['A', 'changeFontName', 'Georgia'],
  ['A', 'changeFontSize', '31'],
  ['A', 'changeFontBold', 'true'],
  ['A', 'changeFontItalic', 'true'],
  ['A', 'changeFontColor', '0x112233ff'],
  ['', 'changeMapStyle', '3'],
  ['', 'changeHasRainbowStyle', 'true'],
  ['', 'changeBgColor', '0x112233ff'],
  ['', 'changeBgImageFromUpload', idOf('upload'), 'png'],
  ['', 'changeBgImagePlacement', '2'],
  ['', 'changeBgIsTransformable', 'true'],
  ['', 'changeBgImageTransparency', '35'],
  ['', 'changeFgImageFromUpload', idOf('upload'), 'png'],
  ['', 'changeFgImageTransform', '2'],
  ['', 'changeFgIsTransformable', 'true'],
  ['', 'changeFgImageTransparency', '35'],
];

test('every edit changes the map, and undo gives it back', async () => {
  const { page } = product;
  await openKnownMap(page);
  const edit = async (selected: string, name: EntryPointName, ...sent: unknown[]) => {
    await select(page, selected);
    const before = await saved(page);
    await use(page, name, ...sent);
    expect.soft(await saved(page), name).not.toEqual(before);
    await use(page, 'undo');
    expect.soft(await saved(page), `${name} undone`).toEqual(before);
    await use(page, 'redo');
    expect.soft(await saved(page), `${name} redone`).not.toEqual(before);
    await use(page, 'undo');
  };
  await select(page, 'A1');
  await use(page, 'copySelected');
  for (const [selected, name, ...sent] of edits) await edit(selected, name, ...sent);
  await edit('A', 'changeTopicImage', await firstOf(page, 'getGroupedImages'));
  await edit('', 'changeBgImage', await firstOf(page, 'getGroupedBackgroundImages'));
  await edit('', 'changeFgImage', await firstOf(page, 'getGroupedImages'));
  const icon = await firstOf(page, 'getGroupedIcons');
  await edit('A', 'addIcon', icon);
  await use(page, 'addIcon', icon);
  await edit('A', 'removeOneIcon');
  await edit('A', 'removeAllIcons');
  await use(page, 'changeFontSize', '31');
  await use(page, 'changeFillColor', '0x112233ff');
  await edit('A', 'clearTextFormating');
  await edit('A', 'clearSelectedFormats');
  await use(page, 'function', 'selectItemByID', idOf('A'));
  await use(page, 'function', 'selectAll', '1,0,0');
}, 120_000);

afterAll(() => {
  const missing = entryPoints.map(([name]) => name).filter((name) => !seen.has(name));
  expect(missing).toEqual([]);
});
