/** The buttons for the replay of the map's creation and for the focus lens. Each stays pressed while the map is presented so. */
import { backend } from '../backend.ts';
import { find } from '../dom.ts';
import { ignoreSecondClick } from '../keys/secondClicks.ts';

const MODES = {
  icon_creation_presentation: {
    enter: () => backend.creationEnter(),
    leave: () => backend.creationLeave(),
  },
  icon_focus_lens_presentation: {
    enter: () => backend.focusLensEnter(),
    leave: () => backend.focusLensLeave(),
  },
} as const;

type Mode = keyof typeof MODES;
const names = Object.keys(MODES) as Mode[];

const isOn = (mode: Mode) => find(mode)?.ariaPressed === 'true';

/** Readers have a second button for the replay, beside those for the view. It is pressed and released with the first one. */
const SAME: Readonly<Partial<Record<Mode, string>>> = { icon_creation_presentation: 'play_creation' };

function mark(mode: Mode, isActive: boolean): void {
  for (const button of [find(mode), find(SAME[mode] ?? '')])
    if (button) button.ariaPressed = String(isActive);
}

export const showCreation = (): void => mark('icon_creation_presentation', true);

export function leaveMode(mode: Mode): void {
  mark(mode, false);
  MODES[mode].leave();
}

export function leaveModes(): void {
  for (const mode of names) if (isOn(mode)) leaveMode(mode);
}

/** Only one of them is on at a time. */
function toggle(mode: Mode): void {
  const wasOn = isOn(mode);
  leaveModes();
  ignoreSecondClick();
  if (wasOn) return;
  // Marked first, since a replay of an empty map ends at once.
  mark(mode, true);
  MODES[mode].enter();
}

export const toggleCreation = (): void => toggle('icon_creation_presentation');
export const toggleLens = (): void => toggle('icon_focus_lens_presentation');
