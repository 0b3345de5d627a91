import { recordedSlides } from '../../model/live/items/presentations.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import type { MindMapView } from '../../view2d/mapView.ts';
import type { Chain, ChainEnd } from './chain.ts';
import { replayCreation } from './creation.ts';
import { flyLens } from './lens.ts';
import { playSlides } from './slides.ts';
import { sway } from './sway.ts';

interface ReplayParts {
  readonly view: Pick<MindMapView, 'displayOf' | 'viewportOf' | 'blurCanvas'>;
  readonly ui: Pick<UiHooks, 'onBackendEvent' | 'onEndedCreation' | 'onEndedPresentation'>;
  /** Whether the user's system asks for less motion. That may change at any time. */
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

  /** Ends whatever is shown. The page isn't told, since the user has asked for it there. */
  stop(): void {
    this.#chain?.stop();
    this.endSway();
  }

  /** Ends whatever is shown because something else begins on the map. The page is told that a replay has ended. */
  interrupt(map: MindMap): void {
    if (this.isPlaying) map.ports.frames.animation.end();
    this.endSway();
  }

  creation(map: MindMap): void {
    const { view, ui } = this.#parts;
    // Told first, since the replay of an empty map ends at once.
    ui.onBackendEvent('onStartedCreation', null);
    this.#play(map, (isCalm) =>
      replayCreation(
        map,
        view.displayOf(map),
        view.viewportOf(map),
        isCalm,
        telling(() => ui.onEndedCreation()),
      ),
    );
  }

  slides(map: MindMap): void {
    const { view, ui } = this.#parts;
    const { animation } = map.ports.frames;
    const onEnd = telling(() => ui.onEndedPresentation());
    this.#play(map, (isCalm) =>
      playSlides(animation, recordedSlides(map), view.viewportOf(map), isCalm, onEnd),
    );
  }

  /** `onEnd` is called unless the user stops the flight. */
  lens(from: Topic, to: Topic, onEnd: () => void): void {
    this.#play(from.map, (isCalm) =>
      flyLens(from, to, this.#parts.view.viewportOf(from.map), isCalm, telling(onEnd)),
    );
  }

  /** Lets the map's topics sway; if they do already, they go on. */
  sway(map: MindMap): void {
    if (!this.#parts.wantsLessMotion()) this.#endSway ??= sway(map, this.#parts.view.displayOf(map));
  }

  /** Also turns off the blur, for which there is a key only while topics sway. */
  endSway(): void {
    this.#endSway?.();
    this.#endSway = undefined;
    if (this.#parts.view.blurCanvas) this.switchBlur();
  }

  switchBlur(): void {
    this.#parts.view.blurCanvas = !this.#parts.view.blurCanvas;
  }

  #play({ ports }: MindMap, begin: (wantsLessMotion: boolean) => Chain): void {
    this.stop();
    // Flights begin at the present view, so an animation that still moves it must end first.
    ports.frames.animation.endUnlessForShow();
    this.#chain = begin(this.#parts.wantsLessMotion());
  }
}

/** Calls `tell` at the end of a replay, unless the user has stopped it. */
const telling = (tell: () => void) => (how: ChainEnd) => {
  if (how !== 'stopped') tell();
};
