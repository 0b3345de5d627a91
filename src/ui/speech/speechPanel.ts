/** The panel that has the map read aloud. */
import { backend } from '../backend.ts';
import { byId, find, onClick } from '../dom.ts';
import type { PageActions } from '../pageActions.ts';
import type { Panels, Prepare } from '../panels/panels.ts';
import { BrowserVoice } from './browserVoice.ts';
import { Reader, type Reading } from './reader.ts';
import { ServiceVoice } from './serviceVoice.ts';

const NO_VOICE = ['There is no voice on this device that could read the map aloud.'];

/** Updates the panel's buttons, and the one that opens it, to what is being read. */
function show(reading: Reading): void {
  const speaker = find('icon_speaker');
  if (speaker) speaker.ariaPressed = String(reading !== 'stopped');
  byId('sh-btn-pause-speech').ariaPressed = String(reading === 'paused');
  for (const id of ['sh-btn-pause-speech', 'sh-btn-stop-speech']) {
    byId(id).ariaDisabled = String(reading === 'stopped');
  }
}

export function buildSpeechPanel(page: PageActions, panels: Panels): Prepare {
  const reader = new Reader({ changed: show, silent: () => page.warn(NO_VOICE) });
  const service = new ServiceVoice(page.settings.speechUrl, byId('mp3Source') as HTMLAudioElement);
  const own = new BrowserVoice();
  let canServiceSpeak = false;
  // Asked beforehand: some browsers let a voice begin only in the very moment of a click.
  panels.whenOpened('speech_panel', async () => {
    canServiceSpeak = await service.canSpeak();
  });
  const read = (isWhole: boolean) => () => {
    if (reader.reading === 'paused') reader.resume();
    else void reader.read(backend.playAudio(isWhole), canServiceSpeak ? [service, own] : [own]);
  };
  onClick('sh-btn-start-speech', read(false));
  onClick('sh-btn-play-all-speech', read(true));
  onClick('sh-btn-pause-speech', () => (reader.reading === 'paused' ? reader.resume() : reader.pause()));
  onClick('sh-btn-stop-speech', () => reader.stop());
  page.stopReading = () => reader.stop();
  show(reader.reading);
  openUnderMouse(panels);
  return () => true;
}

/** Milliseconds in which the mouse gets from the button to the panel. */
const MIN_DISTANCE = 300;

/** Opens the panel when the mouse moves over its button, and closes it when the mouse leaves. A click keeps it open. */
function openUnderMouse(panels: Panels): void {
  const [opener, panel] = [find('icon_speaker'), byId('speech_panel')];
  // Not every host has it.
  if (!opener) return;
  let closing = 0;
  let isByMouse = false;
  let hasJustCome = false;
  // Not on `pointerenter`: the button may also appear under a mouse that isn't moving.
  opener.addEventListener('pointermove', ({ pointerType }) => {
    if (!hasJustCome || pointerType !== 'mouse') return;
    hasJustCome = false;
    if (panels.isOpen('speech_panel')) return;
    panels.openBy('icon_speaker');
    isByMouse = true;
  });
  for (const element of [opener, panel]) {
    element.addEventListener('pointerenter', () => {
      clearTimeout(closing);
      hasJustCome = true;
    });
    element.addEventListener('pointerleave', () => {
      closing = window.setTimeout(() => {
        if (isByMouse && panels.isOpen('speech_panel')) panels.closeAll();
        isByMouse = false;
      }, MIN_DISTANCE);
    });
  }
  const keepOpen = (event: Event) => {
    if (isByMouse && panels.isOpen('speech_panel')) event.stopImmediatePropagation();
    isByMouse = false;
  };
  // Before the click reaches the button, which would close the panel.
  opener.parentElement?.addEventListener(
    'click',
    (event) => event.target === opener && keepOpen(event),
    true,
  );
}
