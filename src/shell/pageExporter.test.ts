import { expect, test, vi } from 'vitest';
import { base64 } from '../foundation/texts/codecs.ts';
import { payloadPlaceholder } from '../importExport/exportedPages/fillTemplate.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { PageExporter } from './pageExporter.ts';
import { downloadBuffer } from './pageServices/downloads.ts';
import type { PageServices } from './pageServices/pageServices.ts';

/** There is no service in Node tests, so pages can't load their template from it. */
function open() {
  const log: string[] = [];
  const services: { downloadBuffer: PageServices['downloadBuffer'] } = { downloadBuffer };
  const pages = new PageExporter({
    ui: {
      onProgressStarting: (kind) => void log.push(`begin ${kind}`),
      onProgressFinishing: (kind) => void log.push(`end ${kind}`),
      onBackendEvent: () => true,
    },
    host: { send: (name, ...values) => void log.push([name, ...values].join(' ')) },
    identity: { mapKey: 'key', isStored: true, isDraft: false },
    store: async () => {},
    service: { call: async () => ({ kind: 'failed', reason: 'The disk is full.' }) },
    draw: () => '',
    services,
    beginSave: () => () => {},
    machine: () => ({ block: () => void log.push('block'), unblock: () => void log.push('unblock') }),
    tell: (paragraphs) => void log.push(paragraphs.at(-1) ?? ''),
  });
  return { log, pages, services, ...openTestMap('C\n  A') };
}

test('an export that fails leaves the map free, and says why', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { log, pages, map } = open();
  await pages.publish(map);
  expect(log.splice(0)).toEqual(['begin export', 'block', 'unblock', 'end export', 'The disk is full.']);
  await pages.save(map, 3);
  expect(log.slice(0, 4)).toEqual(['begin export', 'block', 'unblock', 'end export']);
  expect(log).toHaveLength(5);
});

test('a native host gets the page for the template that it brings, or no answer', async () => {
  const { log, pages, services, map, topic } = open();
  topic('A').note.html.setValue('<img src="near.png">');
  // Native apps may replace the page's services long after start-up.
  services.downloadBuffer = (_, onEnd) => onEnd('data:;base64,iVBORw');
  const template = base64.encode(`!~title~! ${payloadPlaceholder('tessalyglobalXml64')}`);
  await pages.sendToHost(map, 4, 'HTML_FREE', '7', template);
  const [, payload = ''] = /^onAsyncExportReady HTML_FREE 7 C (\S+)$/.exec(log.splice(0).join()) ?? [];
  expect(base64.decode(payload)).toContain('text="A"');
  expect(base64.decode(payload)).toContain('iVBORw');
  await pages.sendToHost(map, 4, 'html_free', '8');
  expect(log).toEqual([expect.stringMatching(/^debugWrite /)]);
});
