import { CONTROLS, type Control } from '../toolbar/controls.ts';

type Controls = typeof CONTROLS;

/** Controls that open a panel. */
export type Opener = {
  [N in keyof Controls]: Controls[N] extends { opens: string } ? N : never;
}[keyof Controls];

export type PanelId = Controls[Opener]['opens'] | 'userInputHolder';

export interface Opening extends Pick<Control, 'inside' | 'blocksMap' | 'shows'> {
  readonly opener: Opener;
  readonly panel: PanelId;
}

/** Which control opens which panel. */
export const OPENINGS: readonly Opening[] = Object.entries<Control>(CONTROLS)
  .filter(([, { opens }]) => opens)
  .map(([id, control]) => ({ ...control, opener: id as Opener, panel: control.opens as PanelId }));
