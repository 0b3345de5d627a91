import { networkInterfaces } from 'node:os';
import { createService } from './service.ts';
import { readSettings, type ServiceSettings } from './settings.ts';
import { makeFolder } from './store/files.ts';
import { lockFolder } from './store/lock.ts';

/** Values of `HOST` with which the service listens on all addresses of this machine. */
const EVERY_ADDRESS = new Set(['0.0.0.0', '::']);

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
  await makeFolder(dataFolder).catch(({ message }: Error) => {
    throw new Error(
      `the folder "${dataFolder}" cannot be made (${message}). The setting DATA_DIR chooses another.`,
    );
  });
  const unlock = await lockFolder(dataFolder, () => {
    console.error(`Tessaly ends: another one has got the folder "${dataFolder}".`);
    process.exit(1);
  });
  if (!unlock) {
    throw new Error(`another one uses the folder "${dataFolder}". The setting DATA_DIR chooses another.`);
  }
  const app = await createService(settings);
  const address = await app.listen({ host, port }).catch(async (error: NodeJS.ErrnoException) => {
    await unlock();
    if (error.code !== 'EADDRINUSE') throw error;
    throw new Error(`something else listens on port ${port}. The setting PORT chooses another.`);
  });
  console.log(`Tessaly listens on ${address}/`);
  const others = EVERY_ADDRESS.has(host) ? addressesForOthers(address) : [];
  if (others.length > 0) console.log(`Others reach it at ${others.join(' or ')}`);
  const end = async () => {
    await app.close();
    await unlock();
    process.exit();
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void end());
}

/** The addresses at which other machines reach the service. */
function addressesForOthers(own: string): string[] {
  const all = Object.values(networkInterfaces()).flatMap((network = []) => network);
  const others = all.filter(({ internal, family }) => !internal && family === 'IPv4');
  return others.map(({ address }) => Object.assign(new URL(own), { hostname: address }).href);
}
