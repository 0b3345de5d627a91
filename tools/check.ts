/** Types, format and lint, the order of imports, the page's controls, and files that nothing uses. */
import { checkControls } from './checkControls.ts';
import { checkImports } from './importOrder.ts';
import { runPackage } from './lib/shell.ts';
import { checkUnused } from './unused.ts';

export async function check(): Promise<boolean> {
  const types = await runPackage('tsc', ['--noEmit']);
  const style = await runPackage('biome', ['check', '--error-on-warnings', '.']);
  console.log('\n> import order, controls and unused files');
  const faults = [...checkImports(), ...checkControls(), ...checkUnused()];
  for (const fault of faults) console.error(fault);
  return types === 0 && style === 0 && faults.length === 0;
}

export async function main(): Promise<void> {
  if (!(await check())) process.exitCode = 1;
}
