// Builds everything that the service serves, and the service itself, into dist/.
import { build, type InlineConfig } from 'vite';

const quiet: InlineConfig = { configFile: false, logLevel: 'warn' };

/** The classic scripts that a host may replace, by the name they are served under. */
const SCRIPTS: Record<string, string> = {};

async function buildPage(): Promise<void> {
  await build({
    ...quiet,
    root: 'src/page',
    base: '/',
    build: {
      outDir: '../../dist/page',
      emptyOutDir: true,
      rollupOptions: { input: ['src/page/editor.html'] },
    },
  });
}

async function buildScripts(): Promise<void> {
  for (const [name, entry] of Object.entries(SCRIPTS)) {
    await build({
      ...quiet,
      publicDir: false,
      build: {
        outDir: 'dist/page/scripts',
        emptyOutDir: false,
        lib: { entry, formats: ['iife'], name: '_', fileName: () => `${name}.js` },
      },
    });
  }
}

async function buildService(): Promise<void> {
  await build({
    ...quiet,
    publicDir: false,
    build: { ssr: 'server/main.ts', outDir: 'dist/server', emptyOutDir: true, target: 'node20' },
  });
}

export async function buildAll(): Promise<void> {
  await buildPage();
  await buildScripts();
  await buildService();
}

export async function main(): Promise<void> {
  await buildAll();
  console.log('Built dist/');
}
