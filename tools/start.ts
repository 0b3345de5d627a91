/** Builds what is missing or out of date, then runs the service. */
import { buildAll } from './build.ts';

type Service = typeof import('../server/main.ts');

export async function main(_args: string[], load: (file: string) => Promise<Service>): Promise<void> {
  endWithNpm();
  await buildAll();
  const { start } = await load('dist/server/main.js');
  await start();
}

/** Ends this program with npm: whoever ends npm only ends the shell in which it runs this program. */
export function endWithNpm(): void {
  if (!process.env.npm_lifecycle_event) return;
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 500);
  watch.unref();
}
