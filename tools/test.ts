/** Every check and every test, in the order in which faults are cheapest to find. */
import { setTimeout as sleep } from 'node:timers/promises';
import { buildAll } from './build.ts';
import { check } from './check.ts';
import { run, runPackage } from './lib/shell.ts';
import { findBrowser, findProgram } from './lib/testBrowser.ts';

/** A new machine often fetches its lists and installs updates by itself at first. Both have to wait for that. */
const WAIT_SECONDS = 300;

/** Only root can. Everybody else is told what is missing. */
async function install(...packages: string[]): Promise<void> {
  if (process.getuid?.() !== 0) return;
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  const end = Date.now() + WAIT_SECONDS * 1000;
  // Unlike installing, this fails at once when something else does it.
  while ((await run('apt-get', ['update', '-qq'], env)) !== 0 && Date.now() < end) await sleep(10_000);
  const waits = ['-o', `DPkg::Lock::Timeout=${WAIT_SECONDS}`];
  await run('apt-get', [...waits, 'install', '-y', '-qq', '--no-install-recommends', ...packages], env);
}

async function ensureBrowser(): Promise<boolean> {
  if (!findBrowser()) await install('chromium', 'fonts-liberation');
  // Their test is skipped where they are missing.
  if (!findProgram('firefox-esr')) await install('firefox-esr');
  if (!findProgram('WebKitWebDriver')) await install('webkit2gtk-driver', 'xvfb');
  if (findBrowser()) return true;
  console.error(
    'Install Chromium (on Debian: apt-get install chromium), or name it in the setting CHROMIUM.',
  );
  return false;
}

export async function main(args: string[]): Promise<void> {
  if (!(await ensureBrowser())) {
    process.exitCode = 1;
    return;
  }
  const sound = await check();
  await buildAll();
  const tests = await runPackage('vitest', ['run', ...args]);
  if (!sound || tests !== 0) process.exitCode = 1;
}
