// Builds what is missing or out of date, then runs the service.
import { pathToFileURL } from 'node:url';
import { buildAll } from './build.ts';

export async function main(): Promise<void> {
  await buildAll();
  const { start } = await import(/* @vite-ignore */ pathToFileURL('dist/server/main.js').href);
  await start();
}
