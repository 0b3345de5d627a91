import { createService } from './service.ts';
import { readSettings, type ServiceSettings } from './settings.ts';
import { lockFolder } from './store/lock.ts';

/** Runs the service until it is told to end, and prints where it listens. */
export async function start(): Promise<void> {
  try {
    await run(readSettings());
  } catch (error) {
    console.error(`Tessaly cannot start: ${error instanceof Error ? error.message : error}`);
    process.exit(1);
  }
}

async function run(settings: ServiceSettings): Promise<void> {
  const { dataFolder, host, port } = settings;
  const unlock = await lockFolder(dataFolder);
  if (!unlock) {
    throw new Error(`another one uses the folder "${dataFolder}". The setting DATA_DIR chooses another.`);
  }
  const app = await createService(settings);
  app.addHook('onClose', async () => unlock());
  const address = await app.listen({ host, port }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRINUSE') throw error;
    throw new Error(`something else listens on port ${port}. The setting PORT chooses another.`);
  });
  console.log(`Tessaly listens on ${address}/`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void app.close().then(() => process.exit()));
  }
}
