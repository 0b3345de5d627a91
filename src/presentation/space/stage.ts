import { type Object3D, PerspectiveCamera, Scene, WebGLRenderer } from 'three';
import { StereoEffect } from 'three/addons/effects/StereoEffect.js';
import { FrameLoop, pageFrames } from '../../animation/frameLoop.ts';
import { wantsLessMotion } from '../../foundation/browser/device.ts';
import { Object3DFrame } from '../../foundation/geometry/frame3d.ts';
import { pageClock } from '../../foundation/timers.ts';
import { recordedCameraFrames } from '../../model/live/items/cameraFrames.ts';
import type { MindMap } from '../../model/live/map.ts';
import { topicsFromBottom } from '../../model/live/walks.ts';
import { changesOnlySlides } from '../../model/properties/edits.ts';
import { fromObject3DFrame } from '../../model/records/cameraPoses.ts';
import type { CameraFrameRecord } from '../../model/records/presentationRecords.ts';
import { baselineOf } from '../../view2d/canvas/baseline.ts';
import type { Chain } from '../replays/chain.ts';
import { type Backdrop, CameraBackdrop } from './backdrop.ts';
import { START } from './cameras/camera.ts';
import { flyThrough } from './flightThroughPlaces.ts';
import { Typesetter } from './letters/typesetter.ts';
import { showLetters } from './objects/letters.ts';
import { buildScene, disposeScene, lightsAt } from './objects/scene.ts';
import { nextSky } from './objects/sky.ts';
import { textsOf } from './scene/addText.ts';
import { describeMap } from './scene/describe.ts';
import type { SceneDescription } from './scene/description.ts';
import type { SpaceParts } from './space.ts';

/** Degrees from the lower to the upper edge of the window. */
const FIELD_OF_VIEW = 45;
/** What is nearer to the camera or farther away is not drawn. The nearer the first, the coarser the depth far away. */
const NEAREST = 5;
const FARTHEST = 1_000_000;
/** More pixels cost time without being seen. */
const MAX_DENSITY = 2;
const EYE_DISTANCE = 10;
/** Milliseconds from the last change of the map until its scene is built anew: other users may change much at once. */
const REBUILD_DELAY = 200;

/** Builds the scene of a map, shows it on the page's canvas for 3D, and flies the camera through recorded places. */
export class Stage {
  readonly camera = new PerspectiveCamera(FIELD_OF_VIEW, 1, NEAREST, FARTHEST);
  /** Rests while nothing moves. */
  readonly loop: FrameLoop;
  readonly #parts: SpaceParts;
  readonly #renderer: WebGLRenderer;
  readonly #stereo: StereoEffect;
  readonly #typesetter: Typesetter;
  #scene = new Scene();
  /** The sky, the lights and the camera: they stay when the map changes. */
  #surroundings: Object3D[] = [];
  #stopListening: (() => void) | undefined;
  readonly #ownBackdrop: CameraBackdrop;
  /** Only in scenes that show one. */
  #backdrop: Backdrop | undefined;
  #flight: Chain | undefined;
  #onTakeOff = () => {};

  constructor(parts: SpaceParts) {
    const canvas = parts.view.canvas3D;
    if (!canvas) throw new Error('The page has no surface for the 3D scene');
    this.#parts = parts;
    this.#renderer = new WebGLRenderer({ canvas, antialias: true });
    this.#renderer.debug.checkShaderErrors = false;
    this.#stereo = new StereoEffect(this.#renderer);
    this.#stereo.setEyeSeparation(EYE_DISTANCE);
    // Both eyes look at the map.
    this.camera.focus = START.position.z;
    this.#typesetter = new Typesetter(async (file) => {
      const reply = await fetch(`${parts.settings.globalUri}fonts/${file}`);
      if (!reply.ok) throw new Error(`${file}: ${reply.status}`);
      return reply.arrayBuffer();
    });
    this.loop = new FrameLoop({
      frames: pageFrames,
      clock: pageClock,
      draw: () => {
        showLetters(this.#scene, this.camera);
        this.#backdrop?.update(this.camera);
        this.#backdrop?.render();
        (parts.flags().isStereo ? this.#stereo : this.#renderer).render(this.#scene, this.camera);
      },
      report: parts.report,
      watcher: parts.settings,
    });
    const warn = (message: string) => parts.ui.showConstraintWarning({ message: [message] });
    this.#ownBackdrop = new CameraBackdrop({ isMobile: parts.isMobile, warn });
    parts.backdropOr(this.#ownBackdrop);
    // A graphics card may lose everything, and get it back from the renderer with the next frame.
    canvas.addEventListener('webglcontextrestored', () => this.loop.needsRender());
    parts.watch(canvas);
  }

  /** Loads the fonts that the map needs. */
  prepare(map: MindMap): Promise<void> {
    return this.#typesetter.prepare(textsOf(topicsFromBottom(map)));
  }

  /** Builds the scene of the map as it is now, with the camera in front of it. */
  build(map: MindMap): void {
    const { settings, flags, backdropOr } = this.#parts;
    const description = this.#describe(map);
    const sky = nextSky(settings.globalUri, description.background, () => this.loop.needsRender());
    this.#surroundings = [sky, ...lightsAt(this.camera)];
    this.#backdrop = flags().isAugmented ? backdropOr(this.#ownBackdrop) : undefined;
    this.#backdrop?.init1();
    this.#backdrop?.init2();
    this.#scene = this.#sceneOf(description);
    this.#stopListening = this.#follow(map);
    this.camera.position.copy(START.position);
    this.camera.quaternion.copy(START.quaternion);
  }

  /** Builds a scene. The surroundings move into it from the scene before. */
  #sceneOf(description: SceneDescription): Scene {
    const scene = buildScene(description).add(...this.#surroundings);
    this.#backdrop?.prepare(scene);
    return scene;
  }

  #describe(map: MindMap): SceneDescription {
    return describeMap(map, { set: this.#typesetter.set.bind(this.#typesetter), baselineOf });
  }

  /** Builds the scene anew when the map changes, as other users may edit it. Returns a function that ends this. */
  #follow(map: MindMap): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const isOver = new AbortController();
    const update = async () => {
      await this.prepare(map);
      if (isOver.signal.aborted) return;
      const before = this.#scene;
      this.#scene = this.#sceneOf(this.#describe(map));
      disposeScene(before);
      this.loop.needsRender();
    };
    const forget = map.journal.onChange(({ kind, cause }) => {
      if (cause !== 'sync' && changesOnlySlides(kind)) return;
      clearTimeout(timer);
      timer = setTimeout(() => update().catch(this.#parts.report), REBUILD_DELAY);
    });
    return () => {
      forget();
      clearTimeout(timer);
      isOver.abort();
    };
  }

  /**
   * Shows the scene that was built, in place of the map. `onTakeOff` is called when a flight begins and takes over the camera.
   */
  show(onTakeOff: () => void): void {
    this.#onTakeOff = onTakeOff;
    this.#fit();
    window.addEventListener('resize', this.#fit);
    this.loop.start();
    this.#parts.view.onGoingIn2D3D(true);
    this.loop.needsRender();
  }

  /** Shows the map again, and gives back what the scene has taken. */
  hide(): void {
    const { frames, view, ui } = this.#parts;
    window.removeEventListener('resize', this.#fit);
    this.#stopListening?.();
    this.stopFlight();
    this.loop.clearUpdateCallback();
    this.loop.stop();
    frames.start();
    view.onGoingIn2D3D(false);
    ui.show3Dmenus(false);
    this.#backdrop?.remove?.();
    this.#backdrop = undefined;
    this.camera.clear();
    disposeScene(this.#scene);
    this.#scene = new Scene();
  }

  get isShown(): boolean {
    return this.loop.isRunning;
  }

  /** Whether a live picture is shown, which needs new frames all the time. */
  get isLive(): boolean {
    return this.#backdrop !== undefined;
  }

  get isFlying(): boolean {
    return this.#flight?.isRunning ?? false;
  }

  /** Where the camera is. */
  get place(): CameraFrameRecord {
    return fromObject3DFrame(Object3DFrame.of(this.camera));
  }

  /** Flies from the camera's place through all places that are recorded with the map, and back. Ends a running flight. */
  fly(map: MindMap): void {
    const { flags, ui } = this.#parts;
    this.#flight = flyThrough(recordedCameraFrames(map), Object3DFrame.of(this.camera), {
      slot: this.loop.animation,
      camera: this.camera,
      glides: !wantsLessMotion(),
      isLooping: () => flags().isLooping,
      onFinished: () => ui.onEndedPresentation3D(),
    });
    this.#onTakeOff();
    ui.onBackendEvent('onStartedPresentation3D', null);
  }

  stopFlight(): void {
    this.#flight?.stop();
    this.#flight = undefined;
  }

  readonly #fit = (): void => {
    this.camera.aspect = this.#parts.view.windowAspect;
    this.camera.updateProjectionMatrix();
    this.#renderer.setDrawingBufferSize(innerWidth, innerHeight, Math.min(MAX_DENSITY, devicePixelRatio));
    const { style } = this.#renderer.domElement;
    style.width = `${innerWidth}px`;
    style.height = `${innerHeight}px`;
    this.loop.needsRender();
  };
}
