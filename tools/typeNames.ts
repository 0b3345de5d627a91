import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const EXPORTED_TYPE = /^export (?:declare )?(?:abstract )?(?:type|interface|class|enum) (\w+)/gm;

/** Finds exported types that have the name of one in another file: whoever looks for one finds the other. */
export function checkTypeNames(): string[] {
  const files = ['src', 'server', 'tools', 'e2e'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .map((file) => join(folder, file))
      .filter((file) => file.endsWith('.ts')),
  );
  const firstFile = new Map<string, string>();
  return files.flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(EXPORTED_TYPE)].flatMap(([, name = '']) => {
      const first = firstFile.get(name) ?? file;
      firstFile.set(name, first);
      return first === file ? [] : [`${file} exports a type ${name}, as ${first} does`];
    }),
  );
}
