// Builds what is missing or out of date, then runs the service.
import { buildAll } from './build.ts';

type Service = typeof import('../server/main.ts');

export async function main(_args: string[], load: (file: string) => Promise<Service>): Promise<void> {
  await buildAll();
  const { start } = await load('dist/server/main.js');
  await start();
}
