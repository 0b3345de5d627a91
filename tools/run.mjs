// Runs a TypeScript tool of this project through the build tool's own loader, so that Node needs no other.
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

// The packages of the project end in older ones with errors that tell nobody why.
if (process.versions.node.localeCompare('20.19', 'en', { numeric: true }) < 0) {
  console.error(`Tessaly needs Node.js 20.19 or later, and this is ${process.version}.`);
  process.exit(1);
}
const { runnerImport } = await import('vite');
const [tool, ...args] = process.argv.slice(2);
const { module } = await runnerImport(resolve(tool), { logLevel: 'error', server: { hmr: false } });
// The loader has closed by now, so a tool that goes on to a built program gets Node's own import.
await module.main(args, (file) => import(pathToFileURL(resolve(file)).href));
