/** Puts the real commands in the place of the entry points' placeholders. */
import type { MindMap } from '../../model/live/map.ts';
import { readArguments } from './arguments.ts';
import type { Commands } from './commandTypes.ts';
import { entryPoints, globalName } from './entryPoints.ts';

interface BindingParts {
  activeMap(): MindMap | null;
  /** Ends the interaction on the map. */
  quit(): void;
}

export function bindEntryPoints(
  scope: object,
  commands: Partial<Commands>,
  { activeMap, quit }: BindingParts,
): void {
  for (const [name, { args, needsMap, quitsFirst, neutral }] of entryPoints) {
    // `Commands` has checked each command against its row. The loop needs one type for all.
    const command = commands[name] as ((...values: unknown[]) => unknown) | undefined;
    if (!command) continue;
    const entryPoint = (...sent: unknown[]): unknown => {
      const values = readArguments(args, sent);
      if (!needsMap) return command(...values);
      const map = activeMap();
      if (!map) return structuredClone(neutral);
      if (quitsFirst) quit();
      return command(map, ...values);
    };
    Reflect.set(scope, globalName(name), entryPoint);
  }
}
