import { DOMParser } from '@xmldom/xmldom';
import { beforeEach, expect, test, vi } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { base64 } from '../../foundation/texts/codecs.ts';
import { clipboard, clipboardFromXml } from '../../model/live/clipboard/clipboard.ts';
import { cutAndKeep, pasteKept } from '../../model/live/clipboard/lastCopied.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { select } from '../../model/live/testing/commands.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import { writeXmlF64 } from '../exportedPages/embeddedMap.ts';
import { systemClipboard } from './systemClipboard.ts';

const quiet = new DOMParser({ onError: () => {} });
vi.stubGlobal('DOMParser', function Parser() {
  return quiet;
});

function open(outline: string | MapRecord = 'C\n  A\n    B\nF') {
  const opened = openTestMap(outline);
  const { settings } = opened;
  const keys = { isListening: true };
  const later: (() => void)[] = [];
  const told: string[] = [];
  const bridge = systemClipboard({
    showingNew: (paste) => paste(),
    withProgress: (paste) => void later.push(paste),
    tell: (words) => void told.push(words),
    settings,
    activeMap: () => opened.map,
    isListening: () => keys.isListening,
  });
  return { ...opened, ...bridge, keys, later, told };
}

beforeEach(() => {
  clipboard.object = null;
});

test('items go to other programs as text, and come back with all their links', () => {
  const { map, topic, stack, onPopulateClipboard, onPasteFromClipboard } = open();
  const links = 'file://notes.txt;mailto:ada@example.org;http://example.org;';
  topic('A').link.setValue(links);
  select(map, 'A');
  const { id } = topic('A');
  const copied = onPopulateClipboard(true, false);
  expect(copied?.text).toBe('A\r\n\tB');
  // Other editions of the editor read the whole text as XML.
  expect(clipboardFromXml(copied?.html ?? '')?.topicStartingData).toHaveLength(1);
  select(map, 'F');
  const html = `<html><body><!--StartFragment--><meta charset="utf-8">${copied?.html}<!--EndFragment--></body></html>`;
  expect(onPasteFromClipboard({ text: 'other', html }, false)).toBe(true);
  const [pasted] = topic('F').children;
  expect(pasted?.link.getValue()).toBe(links);
  // The topic was moved and not created anew, so text that others add to it meanwhile is not lost.
  expect(pasted?.id).toBe(id);
  expect(stack.last?.kind).toBe(181);

  // Another page has only what is on the clipboard.
  clipboard.object = null;
  const other = open('Other');
  select(other.map, 'Other');
  expect(other.onPasteFromClipboard({ html }, false)).toBe(true);
  expect(other.topic('Other').children[0]?.link.getValue()).toBe(links);
});

test('copied and exported items name the XML schema at the host from the settings', () => {
  const { map, settings, onPopulateClipboard } = open();
  settings.mapModelHost = 'maps.example.org';
  select(map, 'A');
  for (const xml of [
    onPopulateClipboard(false, false)?.html,
    base64.decode(writeXmlF64(map, () => '').payload),
  ])
    expect(xml).toContain(' xmlns:ovm="http://maps.example.org/ovmxschema/mapobjectmodel.xsd" ');
});

test('the user is told when pasted pictures are only in another service', async () => {
  const there = open();
  const note = '<img src="/Editor/DownloadImage?mapKey=k&amp;imageid=1&amp;path=p&amp;anonymous=false">';
  there.topic('A').note.html.setValue(note);
  select(there.map, 'A');
  const content = { html: there.onPopulateClipboard(false, false)?.html };
  // On the page where they were copied, no pictures are missing.
  expect(there.onPasteFromClipboard(content, false)).toBe(true);
  for (const isHere of [true, false]) {
    clipboard.object = null;
    const { map, onPasteFromClipboard, told } = open();
    map.ports.pictures.load = async () => (isHere ? { naturalWidth: 1, naturalHeight: 1 } : undefined);
    select(map, 'F');
    onPasteFromClipboard(content, false);
    await new Promise((done) => setTimeout(done));
    expect(told).toHaveLength(isHere ? 0 : 1);
  }
  expect(there.told).toEqual([]);
});

test.each([
  ['text alone', { text: 'x\ny' }, true, 2],
  ['a web page with its text', { text: 'x', html: '<meta charset="utf-8"><p>x<br>' }, true, 1],
  ['a web page without text', { text: '', html: '<p>x</p>' }, false, 0],
  ['a web page full of marks', { text: 'x', html: '<!--StartFragment-->'.repeat(50_000) }, true, 1],
  ['nothing', {}, false, 0],
])('%s from another program', (_, content, answer, count) => {
  const { map, topic, onPasteFromClipboard } = open();
  select(map, 'F');
  expect(onPasteFromClipboard(content, false)).toBe(answer);
  expect(topic('F').children).toHaveLength(count);
});

test('keys that are not for the map are left to the browser', () => {
  const { map, keys, settings, onPopulateClipboard, onPasteFromClipboard } = open();
  expect(onPopulateClipboard(false, false)).toBeNull();
  select(map, 'A');
  keys.isListening = false;
  expect(onPopulateClipboard(true, false)).toBeNull();
  expect(onPasteFromClipboard({ text: 'x' }, false)).toBeNull();
  keys.isListening = true;
  settings.useSystemClipboard = false;
  expect(onPopulateClipboard(true, false)).toBeNull();
  expect(map.topics).toHaveLength(4);
});

test('a browser that keeps only plain text gets a reference, which only this page can resolve', () => {
  const { map, topic, stack, onPopulateClipboard, onPasteFromClipboard } = open();
  select(map, 'A');
  const copied = onPopulateClipboard(true, true);
  select(map, 'F');
  const paste = (text = '') => onPasteFromClipboard({ text, html: text }, true);
  expect(paste(copied?.text)).toBe(true);
  expect([stack.last?.kind, topic('F').children.length]).toEqual([185, 1]);
  expect(paste(copied?.text.replace(/[^=]+$/, Guid.create()))).toBe(false);
  expect(paste('')).toBe(false);
  expect(paste('x\ny')).toBe(true);
  expect(topic('F').children).toHaveLength(3);
});

test('a long paste begins after its message is shown, and one that is too large changes nothing', () => {
  const { map, later, onPasteFromClipboard } = open('C');
  const paste = (lines: number) => {
    expect(onPasteFromClipboard({ text: 'some words in a line\n'.repeat(lines) }, false)).toBe(true);
    expect(map.topics).toHaveLength(1);
    return later.pop();
  };
  expect(paste(50_001)).toThrow('50,001 topics');
  expect(map.topics).toHaveLength(1);
  paste(3000)?.();
  expect(map.topics).toHaveLength(3001);
});

/** Gives the test a `sessionStorage`, in which the window keeps what was copied. */
function useStorage(): void {
  const stored = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (name: string) => stored.get(name) ?? null,
    setItem: (name: string, text: string) => stored.set(name, text),
  });
}

test('what was cut by the menu can be pasted on the next page: the first paste moves it, later ones copy it', () => {
  useStorage();
  const guid = idOf('map');
  const before = open(mapOf('C\n  A\n    B\nF', { guid }));
  select(before.map, 'A');
  const { id } = before.topic('A');
  cutAndKeep(before.map);
  const { map, topic } = open(mapOf('C\nF', { guid }));
  const pasted = () => {
    Object.assign(clipboard, { object: null, cut: undefined });
    select(map, 'F');
    pasteKept(() => paste(map));
    return topic('F').children;
  };
  expect(pasted().map((child) => child.id)).toEqual([id]);
  expect(pasted().map(({ text }) => text.getValue())).toEqual(['A', 'A']);
});

test('cut topics keep their identity when the map is opened again, until they are pasted', () => {
  useStorage();
  const guid = idOf('map');
  const before = open(mapOf('C\n  A\n    B\nF', { guid }));
  select(before.map, 'A');
  const html = before.onPopulateClipboard(true, false)?.html;
  Object.assign(clipboard, { object: null, cut: undefined });
  // Another user was writing on topic B, so the cut has left it on the map.
  const { map, topic, onPasteFromClipboard } = open(mapOf('C\nF\nB', { guid }));
  topic('B').text.setValue('written meanwhile');
  const texts = () => map.topics.map(({ text }) => text.getValue()).sort();
  select(map, 'F');
  onPasteFromClipboard({ html }, false);
  expect(texts()).toEqual(['A', 'C', 'F', 'written meanwhile']);
  expect(topic('B').parent).toBe(topic('A'));
  select(map, 'F');
  onPasteFromClipboard({ html }, false);
  expect(texts()).toHaveLength(6);
  // The next page does not treat it as cut either, and pastes a copy.
  Object.assign(clipboard, { object: null, cut: undefined });
  select(map, 'F');
  onPasteFromClipboard({ html }, false);
  expect(texts()).toHaveLength(8);
});
