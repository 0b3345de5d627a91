/** All interaction states by name. States move on by name, so none has to import another (see `AState.go`). */
import { BlockedState } from './blockedState.ts';

export const STATES = {
  BlockedState,
};

export type States = typeof STATES;
