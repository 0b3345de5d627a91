import { announce } from '../announce.ts';
import { backend } from '../backend.ts';
import { find, show } from '../dom.ts';
import { enter } from '../keys/focus.ts';
import { ignoreSecondClick } from '../keys/secondClicks.ts';
import type { PageActions } from '../pageActions.ts';
import { leaveModes } from './replayButtons.ts';

/** The bars at the left edge. At most one of them is shown. */
const BARS = ['menu', 'menu_presentation', 'menu_presentation_2d', 'menu_presentation_3d'] as const;
type Bar = (typeof BARS)[number];

/** The tools at the other edges, and the bars with which they are shown. */
const GROUPS: Readonly<Record<string, readonly Bar[]>> = {
  zoom_menu: ['menu', 'menu_presentation_2d'],
  help_and_close: ['menu'],
};

/** The control that opens each bar. It gets the focus again on the way back. */
const OPENERS: Readonly<Partial<Record<Bar, string>>> = {
  menu_presentation: 'icon_presentation',
  menu_presentation_2d: 'icon_2d_presentation',
  menu_presentation_3d: 'icon_3d_presentation',
};

const shownBar = (): Bar | undefined => BARS.find((id) => find(id)?.hidden === false);

/** Shows another bar by `change`, and moves the focus to it if the bar before had it. */
function changeBars(change: () => void): void {
  const before = shownBar();
  const hadKeyboard = before && find(before)?.contains(document.activeElement);
  change();
  const now = shownBar();
  if (now === before) return;
  ignoreSecondClick();
  const bar = now && find(now);
  if (!hadKeyboard || !bar) return;
  const opener = find(OPENERS[before] ?? '');
  if (opener && bar.contains(opener)) opener.focus();
  else enter(bar);
}

export function showBar(bar: Bar): void {
  changeBars(() => {
    for (const id of BARS) show(id, id === bar);
    for (const [id, bars] of Object.entries(GROUPS)) show(id, bars.includes(bar));
  });
}

/** Returns a function that shows again what is shown now. */
export function rememberBars(): () => void {
  const shown = [...BARS, ...Object.keys(GROUPS)].map((id) => [id, find(id)?.hidden === false] as const);
  return () =>
    changeBars(() => {
      for (const [id, wasShown] of shown) show(id, wasShown);
    });
}

/** Shows Stop in place of Play while something plays, and moves the focus along. */
export function showPlaying(play: string, stop: string, isPlaying: boolean): void {
  const [gone, come] = isPlaying ? [play, stop] : [stop, play];
  const hadKeyboard = document.activeElement === find(gone);
  if (find(come)?.hidden) ignoreSecondClick();
  show(come, true);
  if (hadKeyboard) find(come)?.focus();
  show(gone, false);
}

/** Nothing changes on the map, so the button itself shows that it has done its work. */
export function flash(id: string): void {
  const button = find(id);
  button?.animate([{ background: 'var(--accent-deep)', color: '#fff' }, {}], 600);
  announce(`${button?.ariaLabel}: done`);
}

export function present(): void {
  showBar('menu_presentation');
  backend.globalPresentationEnter();
}

export function stopPresenting(page: PageActions): void {
  page.stopReading();
  leaveModes();
  showBar('menu');
  backend.globalPresentationLeave();
}

/** Called when a map was opened: shows the editing tools if the map before was being presented. */
export function showTools(page: PageActions): void {
  // These are hidden until the first map is open.
  show('zoom_menu', true);
  const bar = shownBar();
  if (bar && bar !== 'menu') stopPresenting(page);
}
