/** Camera poses of the 3D view, recorded into a map and flown through by presentations. */

interface Numbers3 {
  x: number;
  y: number;
  z: number;
}

/** What a pose needs of an object of the 3D scene, in practice the camera. */
export interface PosedObject {
  readonly position: Numbers3;
  readonly up: Numbers3;
  /** The same rotation as `quaternion`, as angles about the axes in this order. */
  readonly rotation: Numbers3 & { order: string };
  readonly quaternion: Numbers3 & { w: number; set(x: number, y: number, z: number, w: number): unknown };
}

// The 3D library's classes. They are passed in, as the library loads only when needed.
type VectorClass<V> = new (x: number, y: number, z: number) => V;
type EulerClass<E, Order> = new (x: number, y: number, z: number, order?: Order) => E;
type QuaternionClass<Q> = new (x: number, y: number, z: number, w: number) => Q;

interface SceneQuaternion extends Numbers3 {
  readonly w: number;
  clone(): this;
  slerp(b: this, share: number): this;
}

const between = (a: number, b: number, share: number) => a + (b - a) * share;

export class Vector3F {
  constructor(
    public x = 0,
    public y = 0,
    public z = 0,
  ) {}

  interpolate(b: Vector3F, share: number): Vector3F {
    return new Vector3F(
      between(this.x, b.x, share),
      between(this.y, b.y, share),
      between(this.z, b.z, share),
    );
  }

  toVector3<V>(Vector3: VectorClass<V>): V {
    return new Vector3(this.x, this.y, this.z);
  }

  getCopy(): Vector3F {
    return new Vector3F(this.x, this.y, this.z);
  }

  toString(): string {
    return `[${[this.x, this.y, this.z].join(',')}]`;
  }
}

/** Angles in radians about the three axes; `order` is the order of the axes in the 3D library's words. */
export class EulerF {
  constructor(
    public x = 0,
    public y = 0,
    public z = 0,
    public order?: string,
  ) {}

  /** Keeps the order of this one. */
  interpolate(b: EulerF, share: number): EulerF {
    return new EulerF(
      between(this.x, b.x, share),
      between(this.y, b.y, share),
      between(this.z, b.z, share),
      this.order,
    );
  }

  toEuler<E, Order extends string>(Euler: EulerClass<E, Order>): E {
    const order = this.order as Order | undefined; // one of the library's own words, by which it was given
    return new Euler(this.x, this.y, this.z, order);
  }

  getCopy(): EulerF {
    return new EulerF(this.x, this.y, this.z, this.order);
  }

  toString(): string {
    return `[${[this.x, this.y, this.z].join(',')}]`;
  }
}

export class QuaternionF {
  constructor(
    public x = 0,
    public y = 0,
    public z = 0,
    public w = 0,
  ) {}

  /** In place. */
  copy(q: QuaternionF): void {
    this.x = q.x;
    this.y = q.y;
    this.z = q.z;
    this.w = q.w;
  }

  getCopy(): QuaternionF {
    return new QuaternionF(this.x, this.y, this.z, this.w);
  }

  toQuaternion<Q>(Quaternion: QuaternionClass<Q>): Q {
    return new Quaternion(this.x, this.y, this.z, this.w);
  }

  /** Between two rotations of the 3D library, by the library itself. */
  static interpolate<Q extends SceneQuaternion>(a: Q, b: Q, share: number): Q {
    return a.clone().slerp(b, share);
  }

  /** Between this rotation and another one, computed by the 3D library. */
  interpolateSlow<Q extends SceneQuaternion>(
    b: QuaternionF,
    share: number,
    Quaternion: QuaternionClass<Q>,
  ): QuaternionF {
    const [from, to] = [this.toQuaternion(Quaternion), b.toQuaternion(Quaternion)];
    const { x, y, z, w } = QuaternionF.interpolate(from, to, share);
    return new QuaternionF(x, y, z, w);
  }

  /** Turns from here towards `b` at an even speed, the short way round. */
  interpolate(b: QuaternionF, share: number): QuaternionF {
    const dot = this.w * b.w + this.x * b.x + this.y * b.y + this.z * b.z;
    // b and its negative are the same rotation, reached over the short and the long way.
    const sign = dot < 0 ? -1 : 1;
    const cosine = Math.abs(dot);
    if (cosine >= 1) return this.getCopy();
    const sine = Math.sqrt(1 - cosine * cosine);
    if (sine < 0.001) return this.#mix(b, 0.5, 0.5 * sign);
    const angle = Math.acos(cosine);
    return this.#mix(b, Math.sin((1 - share) * angle) / sine, (Math.sin(share * angle) / sine) * sign);
  }

  #mix(b: QuaternionF, here: number, there: number): QuaternionF {
    return new QuaternionF(
      this.x * here + b.x * there,
      this.y * here + b.y * there,
      this.z * here + b.z * there,
      this.w * here + b.w * there,
    );
  }
}

export class Object3DFrame {
  constructor(
    public position = new Vector3F(),
    public up = new Vector3F(),
    public rotation = new EulerF(),
    public quaternion = new QuaternionF(),
  ) {}

  static of({ position, up, rotation, quaternion }: PosedObject): Object3DFrame {
    return new Object3DFrame(
      new Vector3F(position.x, position.y, position.z),
      new Vector3F(up.x, up.y, up.z),
      new EulerF(rotation.x, rotation.y, rotation.z, rotation.order),
      new QuaternionF(quaternion.x, quaternion.y, quaternion.z, quaternion.w),
    );
  }

  /** The point at which an object looks from `position`, if `rotation` is taken as the offset to that point. */
  static calcLookAt<V>(position: Numbers3, rotation: Numbers3, Vector3: VectorClass<V>): V {
    return new Vector3(position.x + rotation.x, position.y + rotation.y, position.z + rotation.z);
  }

  /** Puts the object into this pose. The quaternion alone turns it, the three angles don't. */
  applyOn(object: PosedObject): void {
    const { position, up, rotation, quaternion } = this;
    Object.assign(object.position, position);
    Object.assign(object.up, up);
    if (rotation.order) object.rotation.order = rotation.order;
    object.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
  }

  interpolate(b: Object3DFrame, share: number): Object3DFrame {
    return new Object3DFrame(
      this.position.interpolate(b.position, share),
      this.up.interpolate(b.up, share),
      this.rotation.interpolate(b.rotation, share),
      this.quaternion.interpolate(b.quaternion, share),
    );
  }

  getCopy(): Object3DFrame {
    return new Object3DFrame(
      this.position.getCopy(),
      this.up.getCopy(),
      this.rotation.getCopy(),
      this.quaternion.getCopy(),
    );
  }

  toString(): string {
    return `Position${this.position}   Up${this.up}   Rotation${this.rotation}`;
  }
}
