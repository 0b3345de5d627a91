// Builds what is missing or out of date, then runs the service.
import { buildAll } from './build.ts';

type Service = typeof import('../server/main.ts');

export async function main(_args: string[], load: (file: string) => Promise<Service>): Promise<void> {
  if (process.env.npm_lifecycle_event) endWithParent();
  await buildAll();
  const { start } = await load('dist/server/main.js');
  await start();
}

/** Ends the service with npm: whoever ends npm only ends the shell in which it runs this program. */
function endWithParent(): void {
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 500);
  watch.unref();
}
