import type { MindMap } from '../../model/live/map.ts';
import type { ArgumentsOf } from './arguments.ts';
import type { ENTRY_POINTS, EntryPointName } from './entryPoints.ts';

type Table = typeof ENTRY_POINTS;

/** What each entry point does. A command gets its arguments read, after the open map where it needs one. */
export type Commands = {
  readonly [N in EntryPointName]: Table[N]['needsMap'] extends true
    ? (map: MindMap, ...args: ArgumentsOf<Table[N]['args']>) => unknown
    : (...args: ArgumentsOf<Table[N]['args']>) => unknown;
};
