import { afterAll, beforeAll, expect, test } from 'vitest';
import { ServiceProcess } from './testing/service.ts';

let service: ServiceProcess;
beforeAll(async () => {
  service = await ServiceProcess.start();
});
afterAll(() => service.stop());

const post = (path: string, map: unknown) =>
  fetch(service.address + path, { method: 'POST', body: JSON.stringify(map) }).then((reply) => reply.json());
const mapOf = (count: number) => ({ name: 'Kept', topics: [{ text: `${count}.`.repeat(400_000) }] });

test('a service killed while it saves leaves the last stored map or the next one, whole', async () => {
  const { mapKey, mapInstanceId } = await post('/Editor/FirstSave?close=false', mapOf(0));
  let confirmed = 0;
  // Few times: on a busy machine, a service takes many seconds to start.
  for (let round = 1; round <= 6; round++) {
    const ids = `mapKey=${mapKey}&mapInstanceId=${mapInstanceId}`;
    const save = async () => {
      await post(`/Editor/Save?${ids}&close=false`, mapOf(confirmed + 1));
      confirmed += 1;
    };
    // Measures a save, so that the service is killed during a later one however slow the machine is.
    const start = performance.now();
    await save();
    const duration = performance.now() - start;
    const saves = (async () => {
      for (;;) await save();
    })().catch(() => 'cut off');
    await new Promise((resolve) => setTimeout(resolve, (duration * round) / 3));
    await service.kill();
    await saves;
    await service.run();
    const reply = await fetch(`${service.address}/Editor/Load?${ids}`);
    const { topics } = await reply.json();
    const found = Number.parseInt(topics[0].text, 10);
    expect([confirmed, confirmed + 1]).toContain(found);
    expect(topics).toEqual(mapOf(found).topics);
    confirmed = found;
  }
});
