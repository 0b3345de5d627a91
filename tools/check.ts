// Types, format and lint, and the order of imports.
import { checkImports } from './importOrder.ts';
import { runPackage } from './lib/shell.ts';

export async function check(): Promise<boolean> {
  const types = await runPackage('tsc', ['--noEmit']);
  const style = await runPackage('biome', ['check', '--error-on-warnings', '.']);
  console.log('\n> import order');
  const faults = checkImports();
  for (const fault of faults) console.error(fault);
  return types === 0 && style === 0 && faults.length === 0;
}

export async function main(): Promise<void> {
  if (!(await check())) process.exitCode = 1;
}
