/** What makes the scripts large that load with the editor's page, for whoever meets the limit of `e2e/firstLoad.test.ts`. */
import { basename, relative } from 'node:path';
import { build, minifySync } from 'vite';
import { configOf, PAGE, SHARING } from './build.ts';

const LENGTH = 40;
const ADVICE =
  'What is not needed at once can load later, as in src/shell/lazy.ts and src/ui/panels/panelLoader.ts.';

/** The largest modules in these scripts, in bytes before compression, and how others have been taken out of them. */
export async function weigh(): Promise<string> {
  const config = configOf(PAGE);
  const [result] = [await build({ ...config, build: { ...config.build, write: false } })].flat();
  const files = result && 'output' in result ? result.output : [];
  const modules = files.flatMap((file) => {
    const loadsAtOnce = file.type === 'chunk' && (file.isEntry || SHARING.test(basename(file.fileName)));
    return loadsAtOnce ? Object.entries(file.modules) : [];
  });
  return modules
    .map(([path, { code }]) => ({ path, size: minifySync(path, code ?? '', { module: false }).code.length }))
    .sort((a, b) => b.size - a.size)
    .slice(0, LENGTH)
    .map(({ path, size }) => `${String(size).padStart(6)} ${relative('', path)}`)
    .concat(ADVICE)
    .join('\n');
}

export const main = async (): Promise<void> => console.log(await weigh());
