import { isSeen } from '../keys/focus.ts';

/** What leads out of a presentation, the innermost first. */
const WAYS_OUT = [
  'icon_stop_presentation_2d',
  'icon_stop_presentation_3d',
  'icon_creation_presentation[aria-pressed=true]',
  'play_creation[aria-pressed=true]',
  'icon_focus_lens_presentation[aria-pressed=true]',
  'icon_back_presentation_3d',
  'icon_back_presentation_2d',
  'icon_back_presentation',
].map((control) => `#${control}`);

/** Goes one step out of a presentation, by pressing the button for it. Returns whether there was one. */
export function stepOut(): boolean {
  const way = WAYS_OUT.map((control) => document.querySelector<HTMLElement>(control)).find(
    (control) => control && isSeen(control),
  );
  way?.click();
  return way !== undefined;
}
