import { createService } from './service.ts';
import { readSettings } from './settings.ts';

/** Runs the service until it is told to end, and prints where it listens. */
export async function start(): Promise<void> {
  const settings = readSettings();
  const app = await createService(settings);
  const address = await app.listen({ host: settings.host, port: settings.port });
  console.log(`Tessaly listens on ${address}/`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void app.close().then(() => process.exit()));
  }
}
