import {
  type BufferGeometry,
  type Camera,
  Color,
  DynamicDrawUsage,
  Frustum,
  Group,
  InstancedMesh,
  type Material,
  Matrix4,
  MeshLambertMaterial,
  type Object3D,
  Sphere,
  type Vector3,
} from 'three';
import { BAND, RELIEF } from '../scene/depths.ts';
import type { Letter, SeenFrom } from '../scene/description.ts';
import { figureOf, type LetterFigure } from './letterFigures.ts';

/** Between the front and the back of the map. */
const MIDDLE = BAND.z;

/** Distances from which a simpler form is enough: in map units for a letter's sides, in sizes of its font for its curves. */
const FAR = { ofSides: 4000, ofCurves: 100 };
/** How far a letter reaches from where its pen starts, in sizes of its font. */
const REACH = 1.5;

/** What the camera sees. */
interface Sight {
  readonly side: SeenFrom;
  readonly eye: Vector3;
  readonly frustum: Frustum;
}

/** All letters with the same figure. It draws only those in sight, since a large map has far too many. */
class Lettering extends Group {
  readonly #letters: Readonly<Record<SeenFrom, readonly Letter[]>>;
  readonly #near: Copies;
  readonly #far: Copies;

  constructor(letters: readonly Letter[], figure: LetterFigure, material: Material) {
    super();
    const [front, behind] = (['front', 'behind'] as const).map((side) =>
      letters.filter(({ seenFrom }) => seenFrom === side),
    );
    this.#letters = { front: front ?? [], behind: behind ?? [] };
    const most = Math.max(this.#letters.front.length, this.#letters.behind.length);
    this.#near = new Copies(figure.near, material, most);
    this.#far = new Copies(figure.far, material, most);
    this.add(this.#near, this.#far);
  }

  show({ side, eye, frustum }: Sight): void {
    this.#near.begin();
    this.#far.begin();
    for (const letter of this.#letters[side]) {
      const { x, y, z, size } = letter;
      sphere.center.set(x, y, z);
      sphere.radius = REACH * size;
      if (!frustum.intersectsSphere(sphere)) continue;
      const isFar = eye.distanceTo(sphere.center) > Math.max(FAR.ofSides, FAR.ofCurves * size);
      (isFar ? this.#far : this.#near).place(letter);
    }
    this.#near.end();
    this.#far.end();
  }
}

const sphere = new Sphere();
const matrix = new Matrix4();

/** Draws one figure at the place of each letter. Data goes to the graphics card only when the letters have changed. */
class Copies extends InstancedMesh {
  readonly #letters: Letter[] = [];
  #hasChanged = false;

  constructor(figure: BufferGeometry, material: Material, most: number) {
    super(figure, material, most);
    this.instanceMatrix.setUsage(DynamicDrawUsage);
    // Only what is in sight is ever placed.
    this.frustumCulled = false;
    this.begin();
  }

  begin(): void {
    this.count = 0;
    this.#hasChanged = false;
  }

  place(letter: Letter): void {
    const index = this.count++;
    if (this.#letters[index] === letter) return;
    this.#letters[index] = letter;
    this.#hasChanged = true;
    const { seenFrom, x, y, z, size, paint } = letter;
    const turned = seenFrom === 'front' ? 1 : -1;
    this.setMatrixAt(index, matrix.makeScale(turned * size, size, turned * RELIEF).setPosition(x, y, z));
    this.setColorAt(index, colorOf(paint.color));
  }

  end(): void {
    this.visible = this.count > 0;
    if (!this.#hasChanged) return;
    for (const values of [this.instanceMatrix, this.instanceColor]) {
      if (!values) continue;
      values.clearUpdateRanges();
      values.addUpdateRange(0, this.count * values.itemSize);
      values.needsUpdate = true;
    }
  }
}

const colors = new Map<string, Color>();

function colorOf(name: string): Color {
  const color = colors.get(name) ?? new Color(name);
  colors.set(name, color);
  return color;
}

/**
 * Shows the letters that are in sight, those far away in a simpler form. They have depth, so those for the other side
 * would be seen too, mirrored: only one side is shown at a time.
 */
export function showLetters(scene: Object3D, camera: Camera): void {
  camera.updateMatrixWorld();
  const view = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  const sight: Sight = {
    side: camera.position.z < MIDDLE ? 'behind' : 'front',
    eye: camera.position,
    frustum: new Frustum().setFromProjectionMatrix(view),
  };
  for (const object of scene.children) if (object instanceof Lettering) object.show(sight);
}

/** Each figure is made once, and placed wherever it is needed. */
export function lettersOf(letters: readonly Letter[]): Object3D[] {
  const figures = new Map<string, LetterFigure>();
  const kinds = new Map<string, Letter[]>();
  for (const letter of letters) {
    const key = `${letter.glyph.id} ${letter.paint.alpha}`;
    const known = kinds.get(key);
    if (known) known.push(letter);
    else kinds.set(key, [letter]);
  }
  return [...kinds.values()].flatMap((alike) => {
    const [first] = alike;
    if (!first) return [];
    const { glyph, paint } = first;
    const figure = figures.get(glyph.id) ?? figureOf(glyph);
    figures.set(glyph.id, figure);
    const material = new MeshLambertMaterial({ opacity: paint.alpha, transparent: paint.alpha < 1 });
    return [new Lettering(alike, figure, material)];
  });
}
