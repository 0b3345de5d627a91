/*
 * Starts real processes to check what a user meets with an old Node.js or in production.
 */
import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';

test('who has an older Node.js reads which one it takes', () => {
  // Loaded before the runner, so its check sees 20.9.0, which as plain text would sort after
  // 20.19.
  const older = "Object.defineProperty(process.versions, 'node', { value: '20.9.0' })";
  const start = ['--import', `data:text/javascript,${older}`, 'tools/run.mjs', 'tools/start.ts'];
  const { status, stderr } = spawnSync(process.execPath, start, { encoding: 'utf8' });
  expect([status, stderr]).toEqual([1, expect.stringContaining('needs Node.js 20.19 or later')]);
});

// In production, npm leaves out development dependencies, so vite must be a regular one.
test('a server with NODE_ENV=production gets the packages with which the service builds itself', () => {
  const env = { ...process.env, NODE_ENV: 'production' };
  const { stdout } = spawnSync('npm', ['ls', '--depth=0', 'vite'], { env, encoding: 'utf8' });
  expect(stdout).toContain('vite@');
});
