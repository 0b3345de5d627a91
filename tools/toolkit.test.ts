/*
 * Checks the toolkit from two sides. One test builds it into a temporary folder and runs the
 * documentation's example there in a separate Node process; the other imports its source and
 * follows one edit into its record.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createHistory } from '../src/history/history.ts';
import { openTestMap } from '../src/model/live/testing/openTestMap.ts';
import * as toolkit from '../src/shell/toolkit.ts';
import { buildToolkit } from './build.ts';

test('the example for other programs runs with nothing but the toolkit', async () => {
  // Outside the project, where no package is found.
  const folder = mkdtempSync(join(tmpdir(), 'toolkit-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await buildToolkit(join(folder, 'dist/toolkit'));
  // Takes the text from the first line that starts with "import " up to the closing code fence.
  // Without a match the example is empty and prints nothing, so the comparison below fails.
  const [example = ''] = /^import .*?(?=^```)/ms.exec(readFileSync('docs/embedding.md', 'utf8')) ?? [];
  const options = { cwd: folder, encoding: 'utf8' as const };
  const { stdout, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', example], options);
  // Error output is compared too, so even a mere warning from Node fails the test.
  expect([stdout, stderr]).toEqual(['Ideas https://a.example\n', '']);
});

test('other programs can make an edit, and read from its record what it was', () => {
  const { edit, detach, EditKind, MethodId, toEnumString, writeJson, recordParser, isMain, isMethod } =
    toolkit;
  const { map, topic } = openTestMap('C\n  A', {
    partsFor: (made, viewport) => ({ stack: createHistory(made, () => {}), viewport }),
  });
  edit(map, EditKind.method_Switch_Topic_Detach, (step) => detach(step, topic('A')));
  // Going through JSON text and back shows that the action's kind survives being written and
  // parsed.
  const record = recordParser.fromJson(writeJson(map.stack.lastStep ?? {}));
  const actions = isMain(record) ? record.actions.filter(isMethod) : [];
  expect(actions.map(({ kind = 0 }) => toEnumString(kind, MethodId))).toContain('method_Switch_Topic_Detach');
});
