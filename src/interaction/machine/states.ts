/** All interaction states by name. States move on by name, so none has to import another (see `AState.go`). */
import { BlockedState } from './blockedState.ts';
import type { SoundState } from './machina.ts';

export const STATES = {
  BlockedState,
} satisfies Record<string, new (...args: never[]) => SoundState>;

export type States = typeof STATES;
