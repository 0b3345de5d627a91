/** The built product for end-to-end tests: the service on a fresh data folder, and a browser on it. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { findBrowser, TEST_SWITCHES } from '../../tools/lib/testBrowser.ts';

const START = "import('./dist/server/main.js').then((service) => service.start())";

/** Milliseconds for the browser or a page to open, or for something to show there: the machine may be busy. */
const PATIENCE = 90_000;

/** The built service as a process of its own. */
export class ServiceProcess {
  address = '';
  #child: ChildProcess | undefined;

  private constructor(readonly dataFolder: string) {}

  static async start(): Promise<ServiceProcess> {
    const service = new ServiceProcess(await mkdtemp(join(tmpdir(), 'tessaly-')));
    await service.run();
    return service;
  }

  /** Starts it, or starts it again after `kill`; the port stays the same. */
  async run(): Promise<void> {
    const env = {
      ...process.env,
      HOST: '127.0.0.1',
      PORT: this.address ? new URL(this.address).port : '0',
      DATA_DIR: this.dataFolder,
    };
    const child = spawn(process.execPath, ['-e', START], { env, stdio: ['ignore', 'pipe', 'inherit'] });
    this.#child = child;
    let said = '';
    for await (const part of child.stdout) {
      said += part;
      const address = /http:\S+(?=\/\s)/.exec(said)?.[0];
      if (address) {
        this.address = address;
        return;
      }
    }
    throw new Error(`The service did not start: ${said}`);
  }

  /** Ends the service at once, whatever it is doing. */
  async kill(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    const child = this.#child;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = once(child, 'exit');
    child.kill(signal);
    await ended;
  }

  async stop(): Promise<void> {
    await this.kill('SIGTERM');
    await rm(this.dataFolder, { recursive: true, force: true });
  }
}

export interface Product {
  service: ServiceProcess;
  /** The test's own window: no cookies, no storage, no earlier maps in it. */
  page: Page;
  context: BrowserContext;
  /** For somebody else, or on another device; it closes with the test. */
  newContext(options?: BrowserContextOptions): Promise<BrowserContext>;
  /** Errors that pages threw in this test. A test that expects some empties the list. */
  errors: Error[];
}

/**
 * Call it once at the top of a test file: one service and one browser for the file, a fresh page for each test.
 * Paths such as `page.goto('/Editor/Create/')` lead to the service. An uncaught error in a page fails the test.
 */
export function useProduct(): Product {
  let browser: Browser;
  let contexts: BrowserContext[] = [];
  const newContext = async (options?: BrowserContextOptions) => {
    const context = await browser.newContext({ baseURL: product.service.address, ...options });
    context.setDefaultTimeout(PATIENCE);
    context.on('weberror', (error) => product.errors.push(error.error()));
    contexts.push(context);
    return context;
  };
  const product = { errors: [] as Error[], newContext } as Product;
  beforeAll(async () => {
    const executablePath = findBrowser();
    if (!executablePath) throw new Error('No Chromium found; the setting CHROMIUM can name one.');
    [product.service, browser] = await Promise.all([
      ServiceProcess.start(),
      chromium.launch({ executablePath, args: TEST_SWITCHES, timeout: PATIENCE }),
    ]);
  });
  beforeEach(async () => {
    product.errors = [];
    contexts = [];
    product.context = await newContext();
    product.page = await product.context.newPage();
  });
  afterEach(async () => {
    await Promise.all(contexts.map((context) => context.close()));
    if (product.errors[0]) throw product.errors[0];
  });
  afterAll(async () => {
    await browser?.close();
    await product.service?.stop();
  });
  return product;
}
