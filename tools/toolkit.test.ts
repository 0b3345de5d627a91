import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { buildToolkit } from './build.ts';

test('the example for other programs runs with nothing but the toolkit', async () => {
  // Outside the project, where no package is found.
  const folder = mkdtempSync(join(tmpdir(), 'toolkit-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await buildToolkit(join(folder, 'dist/toolkit'));
  const [example = ''] = /^import .*?(?=^```)/ms.exec(readFileSync('docs/embedding.md', 'utf8')) ?? [];
  const options = { cwd: folder, encoding: 'utf8' as const };
  const { stdout, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', example], options);
  expect([stdout, stderr]).toEqual(['Ideas https://a.example\n', '']);
});
