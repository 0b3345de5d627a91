/** Types, format and lint, the order of imports, the page's controls, files and exports that nothing uses, and types of the same name. */
import { checkControls } from './checkControls.ts';
import { checkImports } from './importOrder.ts';
import { runPackage } from './lib/shell.ts';
import { checkTypeNames } from './typeNames.ts';
import { checkUnused } from './unused.ts';

export async function check(): Promise<boolean> {
  const types = await runPackage('tsc', ['--noEmit']);
  const style = await runPackage('biome', ['check', '--error-on-warnings', '.']);
  console.log('\n> import order, controls, unused code and names of types');
  const faults = [...checkImports(), ...checkControls(), ...checkUnused(), ...checkTypeNames()];
  for (const fault of faults) console.error(fault);
  return types === 0 && style === 0 && faults.length === 0;
}

export async function main(): Promise<void> {
  if (!(await check())) process.exitCode = 1;
}
