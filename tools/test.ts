/** Every check and every test, in the order in which faults are cheapest to find. */
import { buildAll } from './build.ts';
import { check } from './check.ts';
import { run, runPackage } from './lib/shell.ts';
import { findBrowser, findProgram } from './lib/testBrowser.ts';

/** Only root can. Everybody else is told what is missing. */
async function install(...packages: string[]): Promise<void> {
  if (process.getuid?.() !== 0) return;
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  await run('apt-get', ['update', '-qq'], env);
  // A new machine often installs updates of its own at first.
  const waits = ['-o', 'DPkg::Lock::Timeout=300'];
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
