// Runs a TypeScript tool of this project through the build tool's own loader, so that Node needs no other.
import { resolve } from 'node:path';
import { runnerImport } from 'vite';

const [tool, ...args] = process.argv.slice(2);
const { module } = await runnerImport(resolve(tool), { logLevel: 'error', server: { hmr: false } });
await module.main(args);
