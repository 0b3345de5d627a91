// Types, format and lint, the order of imports, and the page's controls.
import { checkControls } from './controls.ts';
import { checkImports } from './importOrder.ts';
import { runPackage } from './lib/shell.ts';

export async function check(): Promise<boolean> {
  const types = await runPackage('tsc', ['--noEmit']);
  const style = await runPackage('biome', ['check', '--error-on-warnings', '.']);
  console.log('\n> import order and controls');
  const faults = [...checkImports(), ...checkControls()];
  for (const fault of faults) console.error(fault);
  return types === 0 && style === 0 && faults.length === 0;
}

export async function main(): Promise<void> {
  if (!(await check())) process.exitCode = 1;
}
