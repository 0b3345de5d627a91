/** Shows the room in front of the device's camera behind the map. */
import {
  Mesh,
  MeshBasicMaterial,
  type PerspectiveCamera,
  PlaneGeometry,
  SRGBColorSpace,
  VideoTexture,
} from 'three';

/** Far behind the map, in its units, and before the sky. */
const DISTANCE = 40_000;

interface BackdropParts {
  readonly isMobile: boolean;
  warn(message: string): void;
}

const REFUSED = 'User denied access to use camera.';
const NONE = 'No camera available.';

export class Backdrop {
  readonly #video = document.createElement('video');
  readonly #screen: Mesh<PlaneGeometry, MeshBasicMaterial>;
  #stream: MediaStream | undefined;
  #isRemoved = false;

  /** It moves with this camera of the scene. */
  constructor(
    private readonly camera: PerspectiveCamera,
    private readonly parts: BackdropParts,
  ) {
    const picture = new VideoTexture(this.#video);
    picture.colorSpace = SRGBColorSpace;
    const material = new MeshBasicMaterial({ map: picture, color: '#000000' });
    this.#screen = new Mesh(new PlaneGeometry(1, 1), material);
    this.#screen.position.z = -DISTANCE;
    camera.add(this.#screen);
    this.#video.muted = true;
    this.#video.playsInline = true;
    this.#begin().catch((error: unknown) => {
      if (this.#isRemoved) return;
      parts.warn(error instanceof DOMException && error.name === 'NotAllowedError' ? REFUSED : NONE);
    });
  }

  async #begin(): Promise<void> {
    // Pages without a secure connection have no cameras at all.
    if (!navigator.mediaDevices) throw new Error(NONE);
    const facingMode = this.parts.isMobile ? 'environment' : 'user';
    const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode } });
    this.#stream = stream;
    if (this.#isRemoved) {
      this.#stop();
      return;
    }
    for (const track of stream.getTracks()) {
      track.addEventListener('ended', () => this.#isRemoved || this.parts.warn(NONE));
    }
    this.#video.srcObject = stream;
    await this.#video.play();
    this.fit();
    this.#screen.material.color.set('#ffffff');
  }

  /** Fills the view, whatever its shape. People see themselves as in a mirror. */
  fit(): void {
    const { fov, aspect } = this.camera;
    const { videoWidth, videoHeight } = this.#video;
    const ownAspect = videoHeight > 0 ? videoWidth / videoHeight : aspect;
    const height = 2 * DISTANCE * Math.tan((fov * Math.PI) / 360) * Math.max(1, aspect / ownAspect);
    const width = height * ownAspect;
    this.#screen.scale.set(this.parts.isMobile ? width : -width, height, 1);
  }

  #stop(): void {
    for (const track of this.#stream?.getTracks() ?? []) track.stop();
    this.#video.srcObject = null;
  }

  /** Turns the device's camera off, also when it has not started yet. */
  remove(): void {
    this.#isRemoved = true;
    this.#stop();
    this.#screen.removeFromParent();
    this.#screen.geometry.dispose();
    this.#screen.material.map?.dispose();
    this.#screen.material.dispose();
  }
}
