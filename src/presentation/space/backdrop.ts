import {
  CanvasTexture,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  type PerspectiveCamera,
  PlaneGeometry,
  SRGBColorSpace,
  VideoTexture,
} from 'three';

/** From the camera, in map units: far behind the map, and in front of the sky. */
const DISTANCE = 40_000;

interface BackdropParts {
  readonly isMobile: boolean;
  warn(message: string): void;
}

const REFUSED = 'User denied access to use camera.';
const NONE = 'No camera available.';

/**
 * Ids of elements that a host's page may have: a video for the stream, a canvas that has the size for its frames, and a place for
 * error messages.
 */
const ELEMENTS = { stream: 'monitor', frames: 'videoImage', problems: 'errorMessage' };

/** A live picture behind the map in 3D. A host's own may lack `remove`, and go on after the scene. */
export type Backdrop = Pick<CameraBackdrop, 'init1' | 'init2' | 'prepare' | 'update' | 'render'> &
  Partial<Pick<CameraBackdrop, 'remove'>>;

/**
 * Shows the picture of the device's camera behind the map. After the first visit to 3D, hosts find this object as `dimension3` of
 * the configuration object: they may use it in scenes of their own, or replace it.
 */
export class CameraBackdrop {
  readonly #video: HTMLVideoElement;
  #frames: CanvasRenderingContext2D | null = null;
  #screen: Mesh<PlaneGeometry, MeshBasicMaterial> | undefined;
  #stream: MediaStream | undefined;
  #use = new AbortController();

  constructor(private readonly parts: BackdropParts) {
    const video = document.getElementById(ELEMENTS.stream);
    this.#video = video instanceof HTMLVideoElement ? video : document.createElement('video');
    this.#video.muted = true;
    this.#video.playsInline = true;
  }

  /** Turns the device's camera on. */
  init1(): void {
    this.#stop();
    const { signal } = this.#use;
    this.#begin(signal).catch((error: unknown) => {
      if (signal.aborted) return;
      this.#warn(error instanceof DOMException && error.name === 'NotAllowedError' ? REFUSED : NONE);
    });
  }

  #warn(problem: string): void {
    const place = document.getElementById(ELEMENTS.problems);
    if (place) place.textContent = problem;
    else this.parts.warn(problem);
  }

  async #begin(signal: AbortSignal): Promise<void> {
    // Pages without a secure connection have no cameras at all.
    if (!navigator.mediaDevices) throw new Error(NONE);
    const facingMode = this.parts.isMobile ? 'environment' : 'user';
    const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode } });
    if (signal.aborted) {
      turnOff(stream);
      return;
    }
    this.#stream = stream;
    for (const track of stream.getTracks()) {
      track.addEventListener('ended', () => this.#warn(NONE), { signal });
    }
    this.#video.srcObject = stream;
    await this.#video.play();
  }

  /** Creates the screen on which the picture is shown. `prepare`, `update` and `render` work on that screen. */
  init2(): void {
    this.#removeScreen();
    const frames = document.getElementById(ELEMENTS.frames);
    this.#frames = frames instanceof HTMLCanvasElement ? frames.getContext('2d') : null;
    const map = this.#frames ? new CanvasTexture(this.#frames.canvas) : new VideoTexture(this.#video);
    map.colorSpace = SRGBColorSpace;
    this.#screen = new Mesh(new PlaneGeometry(1, 1), new MeshBasicMaterial({ map, color: '#000000' }));
  }

  prepare(scene: Object3D): void {
    if (this.#screen) scene.add(this.#screen);
  }

  /** Fills the view of this camera, whatever its shape. People see themselves as in a mirror. */
  update({ position, quaternion, fov, aspect }: PerspectiveCamera): void {
    const { videoWidth, videoHeight } = this.#video;
    const ownAspect = videoHeight > 0 ? videoWidth / videoHeight : aspect;
    const height = 2 * DISTANCE * Math.tan((fov * Math.PI) / 360) * Math.max(1, aspect / ownAspect);
    const width = height * ownAspect;
    this.#screen?.position.copy(position);
    this.#screen?.quaternion.copy(quaternion);
    this.#screen?.translateZ(-DISTANCE);
    this.#screen?.scale.set(this.parts.isMobile ? width : -width, height, 1);
  }

  /** Before each frame. The screen is black until there is something to see. */
  render(): void {
    if (this.#video.readyState !== HTMLMediaElement.HAVE_ENOUGH_DATA || !this.#screen) return;
    const { color, map } = this.#screen.material;
    color.set('#ffffff');
    if (!this.#frames || !map) return;
    const { width, height } = this.#frames.canvas;
    this.#frames.drawImage(this.#video, 0, 0, width, height);
    map.needsUpdate = true;
  }

  /** Turns the device's camera off, also when it has not started yet. */
  remove(): void {
    this.#stop();
    this.#removeScreen();
  }

  #stop(): void {
    this.#use.abort();
    this.#use = new AbortController();
    if (this.#stream) turnOff(this.#stream);
    this.#stream = undefined;
    this.#video.srcObject = null;
  }

  #removeScreen(): void {
    this.#screen?.removeFromParent();
    this.#screen?.geometry.dispose();
    this.#screen?.material.map?.dispose();
    this.#screen?.material.dispose();
    this.#screen = undefined;
  }
}

function turnOff(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
