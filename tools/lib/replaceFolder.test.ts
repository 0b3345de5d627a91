/*
 * Runs replaceFolder three times on one temporary folder: a first build, one that fails midway and
 * one that succeeds, reading the finished file in between.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { replaceFolder } from './replaceFolder.ts';

test('whoever reads a file while it is built anew gets the whole file of before', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessaly-'));
  const dist = join(folder, 'dist');
  const read = () => readFileSync(join(dist, 'script.js'), 'utf8');
  const write = (made: string, text: string) => writeFileSync(join(made, 'script.js'), text);
  try {
    await replaceFolder(dist, async (made) => write(made, 'old'));
    // Fails after emptying its own copy, so `dist.new` stays behind with an empty script for the
    // next call to clear.
    const isCutOff = replaceFolder(dist, async (made) => {
      write(made, '');
      throw new Error('cut off');
    });
    await expect(isCutOff).rejects.toThrow('cut off');
    expect(read()).toBe('old');
    await replaceFolder(dist, async (made) => {
      write(made, 'new');
      expect(read()).toBe('old');
    });
    // Only `dist` remains, since the finished folder was renamed rather than copied.
    expect([read(), readdirSync(folder)]).toEqual(['new', ['dist']]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
