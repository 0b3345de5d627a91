/** Runs a TypeScript tool of this project through the build tool's own loader, so that Node needs no other. */
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

// In older versions, the project's packages fail with errors that don't tell why.
if (process.versions.node.localeCompare('20.19', 'en', { numeric: true }) < 0) {
  console.error(`Tessaly needs Node.js 20.19 or later, and this is ${process.version}.`);
  process.exit(1);
}
const { runnerImport } = await import('vite');
const [tool, ...args] = process.argv.slice(2);
const { module } = await runnerImport(resolve(tool), { logLevel: 'error', server: { hmr: false } });
// The loader has closed by now, so a tool that runs a built program gets Node's own `import` for it.
await module.main(args, (file) => import(pathToFileURL(resolve(file)).href));
