import { recordedMatrices } from '../../model/live/items/presentations.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { MindMapView } from '../../view2d/mapView.ts';
import type { Chain, ChainEnd } from './chain.ts';
import { replayCreation } from './creation.ts';
import { flyLens } from './lens.ts';
import { playSlides } from './slides.ts';
import { sway } from './sway.ts';

interface ReplayParts {
  readonly view: Pick<MindMapView, 'displayOf' | 'viewportOf' | 'blurCanvas'>;
  readonly page: {
    onStartedCreation(): void;
    onEndedCreation(): void;
    onEndedPresentation(): void;
  };
  /** The user has asked the system for it, and may change that at any time. */
  wantsLessMotion(): boolean;
}

/** Presents maps, in one way at a time. The map itself never changes by it. */
export class Replays {
  readonly #parts: ReplayParts;
  #chain: Chain | undefined;
  #endSway: (() => void) | undefined;

  constructor(parts: ReplayParts) {
    this.#parts = parts;
  }

  get isPlaying(): boolean {
    return this.#chain?.isRunning ?? false;
  }

  /** Ends whatever is shown. The user wanted it, so the page is told of nothing. */
  stop(): void {
    this.#chain?.stop();
    this.endSway();
  }

  /** Something else begins on the map: the page hears that a replay has ended. */
  giveWay(map: PMapDocument): void {
    if (this.isPlaying) map.ports.frames.animation.stop();
    this.endSway();
  }

  creation(map: PMapDocument): void {
    const { view, page } = this.#parts;
    // First: that of an empty map is over at once.
    page.onStartedCreation();
    this.#play(map, (isCalm) =>
      replayCreation(
        map,
        view.displayOf(map),
        view.viewportOf(map),
        isCalm,
        telling(() => page.onEndedCreation()),
      ),
    );
  }

  slides(map: PMapDocument): void {
    const { view, page } = this.#parts;
    const { animation } = map.ports.frames;
    const onEnd = telling(() => page.onEndedPresentation());
    this.#play(map, (isCalm) =>
      playSlides(animation, recordedMatrices(map), view.viewportOf(map), isCalm, onEnd),
    );
  }

  /** `onEnd` is called unless the user stops the flight. */
  lens(from: PTopic, to: PTopic, onEnd: () => void): void {
    this.#play(from.map, (isCalm) =>
      flyLens(from, to, this.#parts.view.viewportOf(from.map), isCalm, telling(onEnd)),
    );
  }

  /** One that sways goes on. */
  sway(map: PMapDocument): void {
    if (!this.#parts.wantsLessMotion()) this.#endSway ??= sway(map, this.#parts.view.displayOf(map));
  }

  /** The blur goes too: only who sways topics has a key for it. */
  endSway(): void {
    this.#endSway?.();
    this.#endSway = undefined;
    if (this.#parts.view.blurCanvas) this.switchBlur();
  }

  switchBlur(): void {
    this.#parts.view.blurCanvas = !this.#parts.view.blurCanvas;
  }

  #play({ ports }: PMapDocument, begin: (wantsLessMotion: boolean) => Chain): void {
    this.stop();
    // Flights begin where the view is, which must not be on the way to somewhere else.
    ports.frames.animation.maybeFlushOnGoingAnimation();
    this.#chain = begin(this.#parts.wantsLessMotion());
  }
}

/** Whoever stops a replay knows that it has ended. */
const telling = (tell: () => void) => (how: ChainEnd) => {
  if (how !== 'stopped') tell();
};
