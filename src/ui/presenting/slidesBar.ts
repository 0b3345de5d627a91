/** The bar that records views of the map and plays them as slides. */
import { backend } from '../backend.ts';
import { find, show } from '../dom.ts';
import { removeBriefMessage } from '../overlays/messages.ts';
import { flash, showBar, showPlaying } from './bars.ts';
import { leaveModes } from './replayButtons.ts';

const [PLAY, STOP] = ['icon_play_presentation_2d', 'icon_stop_presentation_2d'];

/** Shows whether slides play. Meanwhile, the tools are hidden that would change what is seen. */
export function showSlides(arePlaying: boolean): void {
  showPlaying(PLAY, STOP, arePlaying);
  for (const id of ['icon_photos_2d', 'icon_transform_2d']) show(id, !arePlaying);
}

export function stopSlides(): void {
  if (find(STOP)?.hidden !== false) return;
  backend.presentationStop();
  showSlides(false);
}

const afterStop = (command: () => void) => (): void => {
  stopSlides();
  command();
};

export function openSlides(): void {
  leaveModes();
  showSlides(false);
  showBar('menu_presentation_2d');
  backend.presentationEnter();
}

export const closeSlides = afterStop(() => {
  backend.presentationLeave();
  showBar('menu_presentation');
});
export const recordSlide = afterStop(() => {
  backend.presentationCapture();
  flash('icon_capture_presentation_2d');
});
export const clearSlides = afterStop(() => {
  backend.presentationClear();
  flash('icon_clear_presentation_2d');
});

export function playSlides(): void {
  // The last message would cover a part of the first slides.
  removeBriefMessage();
  showSlides(true);
  backend.presentationPlay();
}
