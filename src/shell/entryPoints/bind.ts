/** Puts the real functions in the place of the entry points' placeholders. */
import type { Commands } from '../../interaction/commands.ts';
import type { MindMap } from '../../model/live/map.ts';
import { type ArgumentsOf, readArguments } from './arguments.ts';
import { type ENTRY_POINTS, type EntryPointName, entryPoints, globalName } from './entryPoints.ts';

type Table = typeof ENTRY_POINTS;

/** What each entry point calls. It passes the arguments that it has read, after the open map where it needs one. */
export type EntryPointFunctions = {
  readonly [N in EntryPointName]: Table[N]['needsMap'] extends true
    ? (map: MindMap, ...args: ArgumentsOf<Table[N]['args']>) => unknown
    : (...args: ArgumentsOf<Table[N]['args']>) => unknown;
};

/** The commands that the page and hosts may call, too: their entry points have the same names. */
export type SharedCommands = Pick<EntryPointFunctions, EntryPointName & keyof Commands>;

interface BindingParts {
  activeMap(): MindMap | null;
  commands(): Partial<SharedCommands>;
}

// The types above have checked each function against its row. The loop needs one type for all.
type Functions = Readonly<Record<string, ((...values: unknown[]) => unknown) | undefined>>;

export function bindEntryPoints(
  scope: object,
  functions: Partial<Omit<EntryPointFunctions, keyof SharedCommands>>,
  { activeMap, commands }: BindingParts,
): void {
  for (const [name, { args, needsMap, neutral }] of entryPoints) {
    const own = (functions as Functions)[name];
    const entryPoint = (...sent: unknown[]): unknown => {
      const values = readArguments(args, sent);
      if (!needsMap) return own?.(...values);
      const map = activeMap();
      if (!map) return structuredClone(neutral);
      const run = (commands() as Functions)[name] ?? own;
      return run?.(map, ...values);
    };
    Reflect.set(scope, globalName(name), entryPoint);
  }
}
