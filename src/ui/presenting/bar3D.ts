/** The buttons that lead into the map in three dimensions, and the bar that stands beside it. */
import { backend } from '../backend.ts';
import { find, show } from '../dom.ts';
import type { PageActions } from '../pageActions.ts';
import { flash, rememberBars, showBar, showPlaying } from './bars.ts';
import { leaveModes } from './replayButtons.ts';

/** What page and core share on the host's configuration object. */
interface Shared {
  global_The3DStereo?: boolean;
  global_The3DLoop?: boolean;
  global_The3DAugmented?: boolean;
  readonly core?: { toggleFullScreen?(): void };
}

// The core defines this global object with these members.
const shared = (): Shared => (globalThis as unknown as { orvella: Shared }).orvella;

interface Look {
  readonly isStereo: boolean;
  readonly isAugmented: boolean;
}

function enter({ isStereo, isAugmented }: Look, steering: 'fly' | 'motion'): void {
  const flags = { global_The3DStereo: isStereo, global_The3DLoop: false, global_The3DAugmented: isAugmented };
  Object.assign(shared(), flags);
  leaveModes();
  opener = document.activeElement?.closest<HTMLElement>('.tool') ?? undefined;
  backend.presentation3DEnter(steering);
}

/** The button that led into 3D. It gets the focus again afterwards, since in 3D the keys steer. */
let opener: HTMLElement | undefined;

const BY_KEYS =
  'W, A, S and D fly, R and F go up and down, Q and E lean. Look around by the arrow keys or by dragging. Escape leads back.';
const BY_TOUCH = 'Drag to look around, and spread two fingers to come nearer.';
const BY_TOUCH_AND_OUT = `${BY_TOUCH} The arrow leads back.`;
/** For headsets, where no button is shown in front of the scene. */
const OUT_OF_HEADSET = 'Tap the screen for the arrow that leads back.';
const UNMOVED = ['Your browser does not tell how the device is turned.', BY_TOUCH];

/** In milliseconds: long enough to read the text twice. */
const READING = 12_000;
let forgetting = 0;

/** Shows a text on how to steer for a while. An empty text removes it. */
export function tellHowToSteer(how: string): void {
  clearTimeout(forgetting);
  const note = find('next_step');
  if (note) note.textContent = how;
  if (how) forgetting = window.setTimeout(tellHowToSteer, READING, '');
}

/** Enters 3D for a headset: on phones the scene fills the screen, and turning the device steers it. */
async function enterHeadset({ device, warn }: PageActions, isAugmented: boolean): Promise<void> {
  const look = { isStereo: true, isAugmented: isAugmented && device.isMobile };
  if (!device.isMobile) {
    enter(look, 'fly');
    return;
  }
  const isSteered = await mayFollowDevice();
  enter(look, isSteered ? 'motion' : 'fly');
  show('menu_presentation_3d', false);
  tellHowToSteer(OUT_OF_HEADSET);
  if (!document.fullscreenElement) shared().core?.toggleFullScreen?.();
  if (!isSteered) warn(UNMOVED);
}

/** Whether the page learns how the device is turned. Some devices ask their user, and only after a click. It needs HTTPS. */
async function mayFollowDevice(): Promise<boolean> {
  if (!isSecureContext || !('DeviceOrientationEvent' in window)) return false;
  const { requestPermission } = DeviceOrientationEvent as { requestPermission?(): Promise<string> };
  if (!requestPermission) return true;
  return (await requestPermission.call(DeviceOrientationEvent).catch(() => '')) === 'granted';
}

export const enter3D = (): void => enter({ isStereo: false, isAugmented: false }, 'fly');
export const enterVR = (page: PageActions): void => void enterHeadset(page, false);
export const enterAR = (page: PageActions): void => void enterHeadset(page, true);

const [PLAY, STOP] = ['icon_play_presentation_3d', 'icon_stop_presentation_3d'];

export function showFlight(isFlying: boolean): void {
  if (isFlying) tellHowToSteer('');
  showPlaying(PLAY, STOP, isFlying);
}

/** Confirms that a view was recorded or all were removed, also by a key. */
export function showPlaces(wasRecorded: boolean): void {
  flash(wasRecorded ? 'icon_capture_presentation_3d' : 'icon_clear_presentation_3d');
}

function stopFlight(): void {
  if (find(STOP)?.hidden !== false) return;
  backend.presentation3DStop();
  showFlight(false);
}

const afterStop = (command: () => void) => (): void => {
  stopFlight();
  command();
};

export const leave3D = afterStop(() => backend.presentation3DLeave());
export const recordPlace = afterStop(() => backend.presentation3DCapture());
export const clearPlaces = afterStop(() => backend.presentation3DClear());
export const stop3D = stopFlight;

let bringBack: (() => void) | undefined;

/** Called when the map enters or leaves 3D, and when the user asks for the bar, which is hidden in full screen. */
export function show3Dmenus(isIn3D: boolean): void {
  if (isIn3D) {
    const how = matchMedia('(pointer: coarse)').matches ? BY_TOUCH_AND_OUT : BY_KEYS;
    tellHowToSteer(bringBack ? '' : how);
    bringBack ??= rememberBars();
    showBar('menu_presentation_3d');
    return;
  }
  bringBack?.();
  bringBack = undefined;
  opener?.focus();
  opener = undefined;
  tellHowToSteer('');
  showFlight(false);
  if (document.fullscreenElement) shared().core?.toggleFullScreen?.();
}
