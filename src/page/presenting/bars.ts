import { backend } from '../backend.ts';
import { find, show } from '../dom.ts';

/** At most one of them stands at the left edge. */
const BARS = ['menu', 'menu_presentation', 'menu_presentation_2d', 'menu_presentation_3d'] as const;
export type Bar = (typeof BARS)[number];

/** The tools at the other edges, with the bars beside which they are of use. */
const GROUPS: Readonly<Record<string, readonly Bar[]>> = {
  zoom_menu: ['menu', 'menu_presentation_2d'],
  help_and_close: ['menu'],
};

export function showBar(bar: Bar): void {
  for (const id of BARS) show(id, id === bar);
  for (const [id, bars] of Object.entries(GROUPS)) show(id, bars.includes(bar));
}

/** What is shown now, to be shown again later. */
export function rememberBars(): () => void {
  const shown = [...BARS, ...Object.keys(GROUPS)].map((id) => [id, find(id)?.hidden === false] as const);
  return () => {
    for (const [id, wasShown] of shown) show(id, wasShown);
  };
}

export function present(): void {
  showBar('menu_presentation');
  backend.globalPresentationEnter();
}

export function edit(): void {
  showBar('menu');
  backend.globalPresentationLeave();
}
