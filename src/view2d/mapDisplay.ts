import type { ChangeNotes } from '../model/live/changeNotes.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { NotedChanges } from '../model/live/mapJournal.ts';
import { calcBoundaries } from '../model/live/measures/boundaryOrder.ts';
import { calcRelationships } from '../model/live/measures/relationshipGeometry.ts';
import type { IAlphaville } from '../presentation/liveliness/fades.ts';
import { linesAround } from './following.ts';
import type { Stage } from './motion/motion.ts';
import { stagesOf } from './motion/motions.ts';
import { arrive } from './motion/newPictures.ts';
import { isOvertaken } from './motion/overtaken.ts';
import { PassingValues } from './motion/passingValues.ts';
import type { DisplayLayer, PassingFrame } from './passing.ts';
import { Touched } from './touched.ts';

/** More items than these don't move or fade: to draw them all takes longer than a frame has. */
const MOST_MOVING = 1000;

interface Running {
  /** None when something is shown that is no change of the map. */
  readonly changeNotes?: ChangeNotes;
  readonly stages: readonly Stage[];
  /** Milliseconds since the change. */
  elapsed: number;
}

/**
 * Shows a map on its way: the map itself is always what it will be, and only while a frame is drawn it holds what that
 * frame shows. So nobody else ever meets a passing colour or place. When nothing moves, the frame is the map.
 */
export class MapDisplay implements DisplayLayer {
  readonly #map: PMapDocument;
  #running: Running | undefined;
  #arriving: (Running & { readonly owners: IAlphaville[] }) | undefined;
  /** The change that the last frame did not show yet. */
  #before: ChangeNotes | undefined;
  #fill: ((frame: PassingFrame) => void) | null = null;
  /** Of what the last frame showed nothing. */
  #unseen: ReadonlySet<object> = new Set();

  /** People may have asked for less motion: then every change shows at once. */
  constructor(
    map: PMapDocument,
    private readonly isStill = () => false,
  ) {
    this.#map = map;
    map.journal.onChange((changes) => this.#follow(changes));
    map.eventPictureCame.add((owner, layer) => this.#welcome(owner, layer));
  }

  /** The next frame shows something else than the map as it is. */
  get isPassing(): boolean {
    return this.#running !== undefined || this.#fill !== null;
  }

  show(fill: ((frame: PassingFrame) => void) | null): void {
    this.#fill = fill;
    this.#map.needsRender();
  }

  /** From now on the map shows as it is. */
  rest(): void {
    if (this.#running) this.#map.ports.frames.animation.stop();
    this.#fill = null;
  }

  #follow(changes: NotedChanges): void {
    const { changeNotes, cause } = changes;
    const { animation } = this.#map.ports.frames;
    // What others do never cuts short a replay, or a view on its way.
    const isAtOnce = cause === 'others' && !this.#running && animation.onGoingAnimation;
    const isTooMuch =
      changeNotes.boxes.size > MOST_MOVING || new Touched([changeNotes]).items.size > MOST_MOVING;
    const stages = isAtOnce || isTooMuch || this.isStill() ? [] : stagesOf(changes, this.#map);
    if (stages.length > 0) this.#run({ changeNotes, stages, elapsed: 0 });
    else if (this.#running?.changeNotes && isOvertaken(this.#running.changeNotes, changes)) animation.stop();
  }

  /** Pictures that come late fade in, unless something else is moving: then they are just there. */
  #welcome(owner: IAlphaville, layer: number): void {
    // Several topics may wait for the same one.
    if (this.#arriving && this.#running === this.#arriving && this.#arriving.elapsed === 0) {
      this.#arriving.owners.push(owner);
    } else if (!this.isStill() && !this.#map.ports.frames.animation.onGoingAnimation) {
      const owners = [owner];
      this.#arriving = { owners, stages: arrive(owners, layer), elapsed: 0 };
      this.#run(this.#arriving);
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
   * Runs the work, which draws the map, while the map is as the frame shows it. The work is told which items this frame
   * shows otherwise than the map has them, or than the last frame did.
   */
  draw(work: (shown: Touched) => void): void {
    const map = this.#map;
    const stage = this.#running && stageAt(this.#running);
    const before = stage?.isBefore ? this.#running?.changeNotes : undefined;
    const shown = this.#startFrame(before);
    if (!this.isPassing) {
      this.#compare(shown, new PassingValues());
      work(shown);
      return;
    }
    const values = new PassingValues();
    before?.exchange();
    let haveMoved = before?.haveMoved ?? false;
    try {
      map.journal.passing((notes) => {
        stage?.show(values);
        this.#fill?.(values);
        shown.addNotes(notes);
        this.#compare(shown, values);
        try {
          work(shown);
        } finally {
          // Outlines that the frame was the first to bring up to date are taken back, too.
          for (const owner of notes.owners) shown.add(owner);
          haveMoved ||= notes.haveMoved;
        }
      });
    } finally {
      values.clear();
      before?.exchange();
      if (haveMoved && !shown.isAll) linesAround(map, shown.items);
      else if (haveMoved) {
        calcBoundaries(map);
        calcRelationships(map);
      }
    }
  }

  /** While a map is built again, thousands of items wait out of sight, and look the same in every frame. */
  #compare(shown: Touched, { shown: changed, unseen }: PassingValues): void {
    for (const item of changed) if (!unseen.has(item) || !this.#unseen.has(item)) shown.add(item);
    for (const item of this.#unseen) if (!unseen.has(item)) shown.add(item);
    this.#unseen = unseen;
  }

  /** Everything that is under way, with what hides or comes back when the frames turn from before a change to after it. */
  #startFrame(before: ChangeNotes | undefined): Touched {
    const shown = new Touched(this.#running?.changeNotes ? [this.#running.changeNotes] : []);
    if (this.#before === before) shown.isReordered = false;
    else for (const notes of [this.#before, before]) if (notes) shown.addNotes(notes);
    this.#before = before;
    return shown;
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
