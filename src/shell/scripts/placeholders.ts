/** Until the core has started, every entry point is there and answers without doing anything. */
import { emptyServices } from '../../foundation/emptyServices.ts';
import { entryPoints, globalName } from '../entryPoints/entryPoints.ts';

for (const [name, { neutral }] of entryPoints) {
  Object.assign(globalThis, { [globalName(name)]: () => structuredClone(neutral) });
}

// A host's own profile may lack the page's services.
const { orvella } = globalThis as { orvella?: { core?: object } };
if (orvella) orvella.core ??= emptyServices();
