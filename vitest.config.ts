import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser, TEST_SWITCHES } from './tools/lib/testBrowser.ts';

const executablePath = findBrowser();

export default defineConfig({
  test: {
    // Drawn anew at each run, so that a test that needs another one before it shows at once; the run prints the seed.
    sequence: { shuffle: { files: true } },
    // A busy machine needs long to start a browser. It is read here, not in the project that has one.
    browser: { connectTimeout: 180_000 },
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,server,tools}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
          environment: 'node',
          // Long random tests share a busy machine.
          testTimeout: 120_000,
          hookTimeout: 90_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
      {
        // Packages that load with a dialog or panel are made ready before: found late, they would restart the tests.
        optimizeDeps: { entries: ['src/**/*.ts'], exclude: ['jodit'] },
        test: {
          name: 'browser',
          include: ['src/**/*.browser.test.ts'],
          // Clicks and swipes happen in real time, so nothing else runs beside them.
          sequence: { groupOrder: 1 },
          // Other programs may still keep the machine busy.
          testTimeout: 120_000,
          hookTimeout: 90_000,
          expect: { poll: { timeout: 30_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { args: TEST_SWITCHES, ...(executablePath ? { executablePath } : {}) },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          sequence: { groupOrder: 2 },
          globalSetup: 'e2e/testing/build.ts',
          environment: 'node',
          // Several browsers at once, without a graphics card, keep a small machine busy: answers may take their time.
          testTimeout: 240_000,
          hookTimeout: 90_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
    ],
  },
});
