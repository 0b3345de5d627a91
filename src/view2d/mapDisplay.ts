import type { Fadable } from '../animation/fades.ts';
import type { ChangeNotes } from '../model/live/changeNotes.ts';
import type { MindMap } from '../model/live/map.ts';
import type { MapChange } from '../model/live/mapJournal.ts';
import { updateOutlines } from '../model/live/measures/boundaryOrder.ts';
import { updateRelationships } from '../model/live/relationships/relationshipGeometry.ts';
import { recalculateDependents } from './frame/dependents.ts';
import { Touched } from './frame/touched.ts';
import type { MotionStage } from './motion/motion.ts';
import { stagesOf } from './motion/motions.ts';
import { fadeInPictures } from './motion/newPictures.ts';
import { isOvertaken } from './motion/overtaken.ts';
import { PassingValues } from './motion/passingValues.ts';
import type { DisplayLayer, PassingFrame } from './passing.ts';

/** Changes of more items than this aren't animated: drawing them all takes longer than a frame. */
const MAX_MOVING = 1000;

interface Running {
  /** Undefined if the animation isn't for a change of the map, but for a picture that has loaded late. */
  readonly notes?: ChangeNotes;
  readonly stages: readonly MotionStage[];
  /** Milliseconds since the change. */
  elapsed: number;
}

/**
 * Animates the changes of a map. The map itself always has its final values; it gets intermediate ones only while a frame is
 * drawn, so no other code ever sees these.
 */
export class MapDisplay implements DisplayLayer {
  readonly #map: MindMap;
  #running: Running | undefined;
  #arrivingPictures: (Running & { readonly owners: Fadable[] }) | undefined;
  /** Set if the last frame showed the map as it was before a change: the notes of that change. */
  #shownBefore: ChangeNotes | undefined;
  #fillFrame: ((frame: PassingFrame) => void) | null = null;
  /** The items that were faded out completely in the last frame. */
  #invisibleBefore: ReadonlySet<object> = new Set();

  /** No change is animated for users who want less motion. */
  constructor(
    map: MindMap,
    private readonly wantsLessMotion = () => false,
  ) {
    this.#map = map;
    map.journal.onChange((changes) => this.#follow(changes));
    map.pictureListeners.add((owner, layer) => this.#fadeInPicture(owner, layer));
  }

  /** Whether the next frame may show something other than the map's real state. */
  get isAnimating(): boolean {
    return this.#running !== undefined || this.#fillFrame !== null;
  }

  show(fill: ((frame: PassingFrame) => void) | null): void {
    this.#fillFrame = fill;
    this.#map.needsRender();
  }

  /** Ends all animations, so that the map's real state is shown. */
  endAnimations(): void {
    if (this.#running) this.#map.ports.frames.animation.end();
    this.#fillFrame = null;
  }

  #follow(changes: MapChange): void {
    const { notes, cause } = changes;
    const { animation } = this.#map.ports.frames;
    // Other users' changes must not interrupt a replay or a moving view.
    const isAtOnce = cause === 'sync' && !this.#running && animation.isAnimating;
    const isTooMuch = notes.boxes.size > MAX_MOVING || new Touched([notes]).items.size > MAX_MOVING;
    const stages = isAtOnce || isTooMuch || this.wantsLessMotion() ? [] : stagesOf(changes, this.#map);
    if (stages.length > 0) this.#run({ notes, stages, elapsed: 0 });
    else if (this.#running?.notes && isOvertaken(this.#running.notes, changes)) animation.end();
  }

  /** Fades in a picture that has loaded late, unless something else is being animated: then it appears at once. */
  #fadeInPicture(owner: Fadable, layer: number): void {
    // Several topics may show the same picture: they fade in together.
    if (
      this.#arrivingPictures &&
      this.#running === this.#arrivingPictures &&
      this.#arrivingPictures.elapsed === 0
    ) {
      this.#arrivingPictures.owners.push(owner);
    } else if (!this.wantsLessMotion() && !this.#map.ports.frames.animation.isAnimating) {
      const owners = [owner];
      this.#arrivingPictures = { owners, stages: fadeInPictures(owners, layer), elapsed: 0 };
      this.#run(this.#arrivingPictures);
    }
  }

  #run(running: Running): void {
    this.#running = running;
    this.#map.ports.frames.animation.start({
      duration: running.stages.reduce((sum, { duration }) => sum + duration, 0),
      isForShow: true,
      frame: (elapsed) => {
        running.elapsed = elapsed;
      },
      end: () => {
        if (this.#running === running) this.#running = undefined;
      },
    });
  }

  /**
   * Calls `work`, which draws the map, while the map has the values for this frame. Passes it the items that this frame shows
   * differently from the map's real state, or from the last frame.
   */
  draw(work: (redrawn: Touched) => void): void {
    const map = this.#map;
    const stage = this.#running && stageAt(this.#running);
    const before = stage?.isBefore ? this.#running?.notes : undefined;
    const redrawn = this.#startFrame(before);
    if (!this.isAnimating) {
      this.#addChanged(redrawn, new PassingValues());
      work(redrawn);
      return;
    }
    const values = new PassingValues();
    before?.exchange();
    let haveMoved = before?.mayHaveMovedLines ?? false;
    try {
      map.journal.temporarily((notes) => {
        stage?.show(values);
        this.#fillFrame?.(values);
        redrawn.addNotes(notes);
        this.#addChanged(redrawn, values);
        try {
          work(redrawn);
        } finally {
          // Outlines that were first recalculated while drawing this frame are reset afterwards, so they count too.
          for (const owner of notes.changedObjects) redrawn.add(owner);
          haveMoved ||= notes.mayHaveMovedLines;
        }
      });
    } finally {
      values.clear();
      before?.exchange();
      if (haveMoved && !redrawn.isAll) recalculateDependents(map, redrawn.items);
      else if (haveMoved) {
        updateOutlines(map);
        updateRelationships(map);
      }
    }
  }

  /** Adds the items that look different. Those that stay invisible are left out: during a replay, there are thousands. */
  #addChanged(redrawn: Touched, { changed, invisible }: PassingValues): void {
    for (const item of changed)
      if (!invisible.has(item) || !this.#invisibleBefore.has(item)) redrawn.add(item);
    for (const item of this.#invisibleBefore) if (!invisible.has(item)) redrawn.add(item);
    this.#invisibleBefore = invisible;
  }

  /** Starts with the items of the running change, and those that differ when frames switch from before a change to after it. */
  #startFrame(before: ChangeNotes | undefined): Touched {
    const redrawn = new Touched(this.#running?.notes ? [this.#running.notes] : []);
    if (this.#shownBefore === before) redrawn.isReordered = false;
    else for (const notes of [this.#shownBefore, before]) if (notes) redrawn.addNotes(notes);
    this.#shownBefore = before;
    return redrawn;
  }
}

interface StageNow {
  readonly isBefore: boolean;
  show(values: PassingValues): void;
}

function stageAt({ stages, elapsed }: Running): StageNow | undefined {
  let start = 0;
  for (const stage of stages) {
    const inStage = elapsed - start;
    if (inStage < stage.duration) {
      return { isBefore: stage.isBefore ?? false, show: (values) => stage.show(values, inStage) };
    }
    start += stage.duration;
  }
  return undefined;
}
