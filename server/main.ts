import { createService } from './service.ts';
import { readSettings } from './settings.ts';

/** Runs the service until it is told to end, and prints where it listens. */
export async function start(): Promise<void> {
  const settings = readSettings();
  const app = await createService(settings);
  const { host, port } = settings;
  const address = await app.listen({ host, port }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRINUSE') throw error;
    console.error(`Something else listens on port ${port}. The setting PORT chooses another.`);
    process.exit(1);
  });
  console.log(`Tessaly listens on ${address}/`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void app.close().then(() => process.exit()));
  }
}
