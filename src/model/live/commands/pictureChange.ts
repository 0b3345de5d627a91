/** How pictures and icons on the map give way to others: what goes fades out, and what comes fades in. */
import { GuidD } from '../../../foundation/guid.ts';
import { TimeStuff } from '../../../foundation/timers.ts';
import { type Alpha, fadeIn, fadeOut } from '../../../presentation/liveliness/fades.ts';
import type { FrameLoop } from '../../../presentation/liveliness/frameLoop.ts';
import type { PMapDocument } from '../map.ts';

/** Stands for any picture of a built-in set. */
const ANY = GuidD.from('{A41A4863-557C-468C-B4E4-49D15A23E29B}');

/** A built-in set, as the map's own resources. */
export interface BuiltIn<P> {
  none(map: PMapDocument): P;
  any(map: PMapDocument): P | undefined;
  byId(id: GuidD, map: PMapDocument): P | undefined;
}

/** A picture, or the identifier of a built-in one; an unknown identifier chooses nothing. */
export function chosenPicture<P extends object>(
  map: PMapDocument,
  choice: GuidD | P,
  builtIn: BuiltIn<P>,
): P | undefined {
  if (typeof choice === 'object') return choice;
  if (GuidD.isEmpty(choice)) return builtIn.none(map);
  return choice === ANY ? builtIn.any(map) : builtIn.byId(choice, map);
}

/**
 * Whether a change of pictures or icons is still on its way; it is brought to its end then. The user may have clicked
 * twice, so the new change is dropped.
 */
export function isStillChanging(map: PMapDocument): boolean {
  if (!TimeStuff.globalAsyncLock) return false;
  map.ports.frames.animation.stop();
  // Whatever went wrong on its way, the next click counts.
  TimeStuff.globalAsyncLock = false;
  return true;
}

/** Sets the opacity of what comes or goes; null leaves it as it is. Icons and images follow different curves. */
export type Fade = (icons: Alpha, images: Alpha) => void;

export interface PictureChange {
  /** For the old ones, if there are any. */
  fade: Fade | undefined;
  /** Takes the old ones off and shows those new ones that are there by now; answers how these fade in. */
  exchange(): Fade | undefined;
  /** Between the old ones and the new ones, in milliseconds. */
  pause?: number | undefined;
  done?: (() => void) | undefined;
}

/**
 * What fades out gives way to what fades in. Nobody waits for a picture that is late: it appears when it comes, while
 * the step is closed and the user has gone on.
 */
export function exchangeInFade(loop: FrameLoop, { fade, exchange, pause = 0, done }: PictureChange): void {
  const end = () => {
    TimeStuff.globalAsyncLock = false;
    done?.();
  };
  const next = () => {
    const appear = exchange();
    if (!appear) end();
    else if (pause === 0) appearInFade(loop, appear, end);
    else {
      appear(0, 0);
      loop.animation.start({ duration: pause, frame: () => {}, end: () => appearInFade(loop, appear, end) });
    }
  };
  TimeStuff.globalAsyncLock = true;
  if (fade) vanishInFade(loop, fade, next);
  else next();
}

export function vanishInFade(loop: FrameLoop, fade: Fade, done: () => void): void {
  const update = (icons: Alpha, images: Alpha) => {
    fade(icons, images);
    loop.skipCalc = icons !== null;
  };
  fadeOut(loop, update, done);
}

function appearInFade(loop: FrameLoop, fade: Fade, done?: () => void): void {
  const update = (icons: Alpha, images: Alpha, frame: number) => {
    fade(icons, images);
    // The first frame shows new sizes.
    loop.skipCalc = frame > 1;
  };
  fadeIn(loop, update, done);
}

/** For pictures that come late: they are just there when something else is moving. */
export function appearAtRest(loop: FrameLoop, fade: Fade): void {
  if (!loop.animation.onGoingAnimation) appearInFade(loop, fade);
}
