/** Runs the service with sample graphs behind it, to try out how topics that are looked up grow into a map. */
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createService } from '../../server/service.ts';
import { readSettings } from '../../server/settings.ts';
import type { SpiderGraph, SpiderRequest } from '../../src/importExport/web/records.ts';
import { buildAll } from '../build.ts';
import { SamplePlaces } from './samplePlaces.ts';
import { findThings } from './things.ts';

const PROFILE = '/scripts/profileBrowser.js';
/**
 * Both POST routes raise their body limit to this, since a request carries the whole graph state.
 * A larger body is refused before any answer runs.
 */
const MOST_BYTES = 16_000_000;

export async function main(): Promise<void> {
  await buildAll();
  // A fresh temporary folder overrides the one from the settings, so each run starts with empty
  // data.
  const settings = { ...readSettings(), dataFolder: await mkdtemp(join(tmpdir(), 'tessaly-graphs-')) };
  const app = await createService(settings);
  const places = new SamplePlaces();
  const answers: Record<string, (request: SpiderRequest) => Partial<SpiderGraph>> = {
    // Notes positions before answering, because findThings returns nodes without `pos`. LayoutWeb
    // then finds them in the same `places`, which lives as long as the process.
    ConstructWeb(request) {
      places.note(request);
      return findThings(request);
    },
    LayoutWeb: (request) => places.find(request),
  };
  for (const [name, answer] of Object.entries(answers)) {
    // Parsing needs the body as text or bytes; an already parsed object would turn into "[object
    // Object]" and throw.
    app.post(`/Spider/${name}`, { bodyLimit: MOST_BYTES }, async ({ body }) => ({
      status: 'ok',
      result: answer(JSON.parse(String(body))),
    }));
  }
  // The profile replaces whatever the page has set before it.
  app.get(PROFILE, async (_request, reply) => {
    const profile = await readFile(join(settings.builtFolder, PROFILE), 'utf8');
    // The flag is appended last, so it wins over any value the profile sets.
    return reply.type('text/javascript; charset=utf-8').send(`${profile}\norvella.spider = true;\n`);
  });
  const address = await app.listen(settings);
  console.log(`Open ${address}/Editor/AnonymousCreate/ and name the topic "Coffee", "Tea" or "Planets".`);
}
