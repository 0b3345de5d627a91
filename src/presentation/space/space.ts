import type { PerspectiveCamera } from 'three';
import type { FrameLoop, Watcher } from '../../animation/frameLoop.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { SpaceStates } from '../../interaction/machine/laterStates.ts';
import type { InteractionState } from '../../interaction/machine/state.ts';
import { clearCameraFrames, recordCameraFrame } from '../../model/live/items/presentations.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import type { MindMapView } from '../../view2d/mapView.ts';
import type { Backdrop } from './backdrop.ts';
import { LoadingState3D } from './loadingState3D.ts';
import type { Stage } from './stage.ts';

/** How the page wants the scene to be shown. These may change at any time. */
interface SpaceFlags {
  /** Two views side by side, for a headset. */
  readonly isStereo: boolean;
  /** Flights begin anew at their end. */
  readonly isLooping: boolean;
  /** The picture of the device's camera shows behind the map. */
  readonly isAugmented: boolean;
}

export interface SpaceParts {
  readonly settings: Pick<Settings, 'globalUri'> & Watcher;
  readonly view: Pick<MindMapView, 'map' | 'canvas3D' | 'onGoingIn2D3D' | 'windowAspect'>;
  /** Draws the map; it rests while the scene is shown. */
  readonly frames: Pick<FrameLoop, 'start' | 'stopAsync'>;
  /** On phones the camera at the back shows the room. */
  readonly isMobile: boolean;
  flags(): SpaceFlags;
  /** Returns the host's own backdrop. If the host has none, gives it `own` and returns that. */
  backdropOr(own: Backdrop): Backdrop;
  /** From now on, sends gestures on this element to the current state of the interaction. */
  watch(surface: HTMLElement): void;
  readonly ui: Pick<
    UiHooks,
    | 'onBackendEvent'
    | 'onEndedPresentation3D'
    | 'onProgressFinishing'
    | 'onProgressStarting'
    | 'show3Dmenus'
    | 'showConstraintWarning'
  >;
  report(error: unknown): void;
}

/** The entry to the map in three dimensions. The code for it loads when the user first goes there. */
export class Space {
  readonly parts: SpaceParts;
  #stage: Stage | undefined;

  constructor(parts: SpaceParts) {
    this.parts = parts;
  }

  /** The state by which the interaction on the map enters 3D. */
  get states(): SpaceStates {
    return { LoadingState3D: (steering) => new LoadingState3D(this, steering) };
  }

  /** Loads what the map needs in 3D. Returns a function that builds its scene and returns the state in which the user steers. */
  async load(map: MindMap): Promise<(steering: string) => InteractionState> {
    const { idleState3D, Stage } = await import('./module.ts');
    // One stage for the page: a surface whose stage was given up would never show a scene again.
    const stage = this.#stage ?? new Stage(this.parts);
    this.#stage = stage;
    await stage.prepare(map);
    return (steering) => {
      stage.build(map);
      return idleState3D(steering, this, stage);
    };
  }

  /** For hosts and other programs that steer the camera themselves. Undefined until the scene was first shown. */
  get3DCamera(): PerspectiveCamera | undefined {
    return this.#stage?.camera;
  }

  /** Remembers where the camera is. */
  record(map: MindMap): void {
    if (!this.#stage?.isShown) return;
    recordCameraFrame(map, this.#stage.place);
    this.parts.ui.onBackendEvent('onChangedPlaces3D', 'recorded');
  }

  clear(map: MindMap): void {
    clearCameraFrames(map);
    this.parts.ui.onBackendEvent('onChangedPlaces3D', 'cleared');
  }

  /** Flies through all places that were remembered, and back. */
  play(map: MindMap): void {
    if (this.#stage?.isShown) this.#stage.fly(map);
  }

  stop(): void {
    this.#stage?.stopFlight();
  }
}
