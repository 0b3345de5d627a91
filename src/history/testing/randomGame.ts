/** Plays long random sequences of commands, undo and redo. One that fails is shortened to the turns that matter. */
import { vi } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { clipboard } from '../../model/live/clipboard/clipboard.ts';
import { COMMANDS } from './commands.ts';
import { SeededRandom } from './draw.ts';
import type { MapWithHistory } from './openWithHistory.ts';

export interface Turn {
  /** A command, "undo", "redo" or "cutPaste". */
  name: string;
  /** For all random choices of the turn. */
  seed: number;
}

export function takeTurn(opened: MapWithHistory, { name }: Turn, draw: SeededRandom): void {
  if (name === 'undo') opened.stack.undo();
  else if (name === 'redo') opened.stack.redo();
  else if (name === 'cutPaste') cutAndPaste(opened, draw);
  else COMMANDS[name]?.(opened, draw);
}

function cutAndPaste(opened: MapWithHistory, draw: SeededRandom): void {
  clipboard.object = null;
  COMMANDS.cut?.(opened, draw);
  if (clipboard.object) COMMANDS.paste?.(opened, draw);
}

/** Runs animations for a while, and lets pictures be loaded. */
export async function letTimePass({ frames }: MapWithHistory, milliseconds: number): Promise<void> {
  frames.run(milliseconds, 50);
  await new Promise((resolve) => setTimeout(resolve, 0));
  frames.run(milliseconds, 50);
}

interface Game {
  seed: number;
  turns: number;
  /** What can be done besides undo and redo: all commands unless told otherwise. */
  names?: readonly string[];
  /** Opens fresh maps and fails when something is not as it should be. */
  play(turns: readonly Turn[]): Promise<void>;
}

/** Some results depend on the order of identifiers, so a game that is played again has to get the same ones. */
function drawIdentifiers(seed: number): void {
  let drawn = 0;
  vi.spyOn(Guid, 'create').mockImplementation(() => Guid.from(`${seed} ${++drawn}`));
}

/** In milliseconds. A failing game is not shortened for longer, or its test would run out of time before it tells the seed. */
const SHORTENING = 30_000;

/** Fails with the seed and the shortened sequence. */
export async function playRandomly({
  seed,
  turns: count,
  names = Object.keys(COMMANDS),
  play,
}: Game): Promise<void> {
  const draw = new SeededRandom(seed);
  let turns: Turn[] = [];
  while (turns.length < count) {
    const name = ['undo', 'redo'][draw.below(6)] ?? draw.oneOf(names) ?? '';
    const times = name === 'undo' || name === 'redo' ? 1 + draw.below(8) : 1;
    for (let i = 0; i < times; i++) turns.push({ name, seed: draw.below(2 ** 31) });
  }
  const failureOf = (sequence: readonly Turn[]) => {
    // Otherwise the clipboard would keep its content from the game before.
    clipboard.object = null;
    drawIdentifiers(seed);
    return play(sequence).then(
      () => undefined,
      (error: unknown) => error ?? 'failed',
    );
  };
  let failure = await failureOf(turns);
  if (!failure) return;
  const end = performance.now() + SHORTENING;
  for (let i = turns.length - 1; i >= 0 && performance.now() < end; i--) {
    const fewer = turns.toSpliced(i, 1);
    const stillFails = await failureOf(fewer);
    if (stillFails) [turns, failure] = [fewer, stillFails];
  }
  const sequence = turns.map((turn) => `${turn.name} ${turn.seed}`).join(', ');
  throw new Error(`Seed ${seed} fails, and so does: ${sequence}`, { cause: failure });
}
