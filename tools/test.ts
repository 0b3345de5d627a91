/** Every check and every test, in the order in which faults are cheapest to find. */
import { spawnSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { buildAll } from './build.ts';
import { check } from './check.ts';
import { run, runPackage } from './lib/shell.ts';
import { findBrowser, findProgram } from './lib/testBrowser.ts';

/** A new machine often fetches its lists and installs updates by itself at first. Both have to wait for that. */
const WAIT_SECONDS = 300;

/**
 * Fetches the package lists. Returns false if something else does that now. After any other fault, such as a source that is gone,
 * packages can be installed by the lists that are there.
 */
function fetchLists(): boolean {
  const env = { ...process.env, LC_ALL: 'C' };
  const { stderr } = spawnSync('apt-get', ['update', '-qq'], { env, encoding: 'utf8' });
  if (stderr) console.error(stderr);
  return !/Could not get lock/.test(stderr);
}

/** Only root can. Everybody else is told what is missing. */
async function install(...packages: string[]): Promise<void> {
  if (process.getuid?.() !== 0) return;
  const end = Date.now() + WAIT_SECONDS * 1000;
  while (!fetchLists() && Date.now() < end) await sleep(10_000);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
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
