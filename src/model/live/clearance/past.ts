import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { branchesWithCallouts } from '../walks.ts';
import { boxOf } from './boxOf.ts';
import { isRoot, middleOfColumn, middleOfMain } from './column.ts';
import type { Changed, Level } from './makeRoom.ts';
import { type Space, spaceOf } from './space.ts';

/** How far the middle of a side may lie from that of its topic, to count as level with it. */
const LEVEL = { stood: 3, brought: 12 };

export const isSideLevel = (topic: PTopic, host: RectF, side: readonly RectF[]): boolean =>
  Math.abs(middleOfColumn(topic, side) - host.getCenter().y) <= LEVEL.stood;

/** How a map was before it changed: what people have arranged stays so, and what nobody has touched stays in order. */
export class Past {
  private readonly branches = new Map<PTopic, Space>();

  constructor(
    private readonly changed: Changed,
    private readonly level: Level,
  ) {}

  isNew(topic: PTopic): boolean {
    return this.changed.has(topic) && !this.changed.get(topic);
  }

  /** The middle of a topic that grows may pass its own subtopics. */
  readonly boxOf = (topic: PTopic): RectF => this.changed.get(topic) ?? boxOf(topic);

  branchOf(topic: PTopic): Space {
    const known = this.branches.get(topic);
    if (known) return known;
    const stood = branchesWithCallouts([topic], (each) => each.isVisible && !this.isNew(each));
    const branch = spaceOf(topic, stood, this.boxOf);
    this.branches.set(topic, branch);
    return branch;
  }

  /**
   * How far the middle of a side belongs below that of its topic; nothing where somebody has arranged it otherwise. Also
   * takes where subtopics stood that are gone.
   */
  levelOf(topic: PTopic, side: readonly PTopic[], gone: readonly RectF[]): number | undefined {
    if (side.some((child) => this.level.has(child))) return 0;
    const offset = (boxes: readonly RectF[]) =>
      middleOfColumn(topic, boxes) - this.boxOf(topic).getCenter().y;
    const former = [...side.filter((child) => !this.isNew(child)).map(this.boxOf), ...gone];
    if (former.length > 0) return isSideLevel(topic, this.boxOf(topic), former) ? 0 : undefined;
    const told = offset(side.map(this.boxOf));
    if (isRoot(topic)) return told;
    const isAt = (level: number) => Math.abs(told - level) <= LEVEL.brought;
    // Whoever has placed them knows better, unless that was done one by one.
    if (!this.isNew(topic)) return isAt(0) ? told : 0;
    // A branch that comes as a whole keeps its shape. Only the sizes of its topics may be others here, and what were main
    // topics are none any more.
    return isAt(0) || isAt(middleOfMain(side.length)) ? 0 : undefined;
  }
}
