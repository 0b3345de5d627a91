/** Until the core has started, every entry point is there and answers without doing anything. */
import { entryPoints, globalName } from '../commands/entryPoints.ts';

for (const [name, { neutral }] of entryPoints) {
  Object.assign(globalThis, { [globalName(name)]: () => structuredClone(neutral) });
}
