/**
 * Runs the editor from its sources: the browser shows each change of `src/` at once, and a change of the service restarts it.
 *
 * The browser talks to Vite, which sends everything below /src/ itself and passes the rest on to the service, on the next port.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { build, createLogger, createServer, type ProxyOptions } from 'vite';
import { POLICIES } from '../server/headers.ts';
import { readSettings } from '../server/settings.ts';
import { buildAll } from './build.ts';
import { endWithNpm } from './start.ts';

const { host, port } = readSettings();
const SERVICE_PORT = port + 1;
const START = "import('./dist/dev/main.js').then((service) => service.start())";

let service: ChildProcess | undefined;
let isStarted = false;

const toService: ProxyOptions = {
  target: `http://127.0.0.1:${SERVICE_PORT}`,
  ws: true,
  // A page may load while the service restarts.
  async bypass() {
    while (!isStarted) await setTimeout(50);
  },
  configure: (proxy) =>
    proxy.on('proxyRes', ({ headers }, { url = '' }, response) => {
      // Exported pages and messages have other policies.
      if (!/^\/Editor/i.test(url) || headers['content-security-policy'] !== POLICIES.editor) return;
      delete headers['content-length'];
      delete headers['content-encoding'];
      response.writeHead(200, headers).end(sourceOfPage());
    }),
};

/** The browser gets this page in place of the built one. */
const sourceOfPage = (): string =>
  readFileSync('src/ui/editor.html', 'utf8')
    .replace('<head>', '<head><script type="module" src="/src/@vite/client"></script>')
    .replace(/src="\/scripts\/(\w+)\.js"/g, 'type="module" src="/src/shell/scripts/$1.ts"')
    .replaceAll('="./', '="/src/ui/')
    .replaceAll('="../', '="/src/');

async function restartService(): Promise<void> {
  isStarted = false;
  if (service?.kill()) await once(service, 'exit');
  const env = { ...process.env, HOST: '127.0.0.1', PORT: String(SERVICE_PORT) };
  service = spawn(process.execPath, ['-e', START], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  service.stdout?.on('data', (text) => {
    isStarted = true;
    // It says where it listens, but the browser has to go to Vite.
    process.stdout.write(String(text).replace(`:${SERVICE_PORT}/`, `:${port}/`));
  });
}

export async function main(): Promise<void> {
  endWithNpm();
  await buildAll();
  const customLogger = createLogger('info', { allowClearScreen: false });
  const { error } = customLogger;
  customLogger.error = (text, options) => {
    // A page that reloads breaks its WebSocket off, which is no fault.
    if (!text.includes('ECONNRESET')) error(text, options);
  };
  const server = { host, port, strictPort: true, cors: false, proxy: { '^/(?!src/)': toService } };
  const vite = await createServer({ configFile: false, root: 'src', base: '/src/', customLogger, server });
  vite.watcher.on('change', (file) => {
    if (file.endsWith('.html')) vite.ws.send({ type: 'full-reload' });
  });
  await vite.listen();
  process.on('exit', () => service?.kill());
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: 'server/main.ts', outDir: 'dist/dev', emptyOutDir: false, watch: {} },
    plugins: [{ name: 'restart', writeBundle: restartService }],
  });
}
