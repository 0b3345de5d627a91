/** Types, format and lint, the order of imports, the page's controls, code that nothing uses, types of the same name, and settings. */
import { readFileSync } from 'node:fs';
import { checkControls } from './checkControls.ts';
import { checkImports } from './importOrder.ts';
import { runPackage } from './lib/shell.ts';
import { checkTypeNames } from './typeNames.ts';
import { checkUnused } from './unused.ts';

/**
 * Reports each name read as `env.NAME` in the settings that no table row of the README has in
 * backticks. The backticks keep `PORT` from matching inside a longer name. Without any table,
 * every setting is reported.
 */
function checkSettings(): string[] {
  const rows = readFileSync('README.md', 'utf8').match(/^\|.*/gm)?.join() ?? '';
  return [...readFileSync('server/settings.ts', 'utf8').matchAll(/\benv\.(\w+)/g)].flatMap(([, name]) =>
    rows.includes(`\`${name}\``) ? [] : [`The table in README.md lacks the setting ${name}`],
  );
}

/**
 * Goes on to the later checks whatever number `tsc` or Biome returns, so that one run shows the
 * faults of all. Only 0 from both and an empty list count as success.
 */
export async function check(): Promise<boolean> {
  const types = await runPackage('tsc', ['--noEmit']);
  const style = await runPackage('biome', ['check', '--error-on-warnings', '.']);
  console.log('\n> import order, controls, unused code, names of types, and settings');
  const faults = [
    ...checkImports(),
    ...checkControls(),
    ...checkUnused(),
    ...checkTypeNames(),
    ...checkSettings(),
  ];
  for (const fault of faults) console.error(fault);
  return types === 0 && style === 0 && faults.length === 0;
}

export async function main(): Promise<void> {
  // Setting the code instead of exiting lets pending output finish.
  if (!(await check())) process.exitCode = 1;
}
