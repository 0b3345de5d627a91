import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { boxOf, isAsLarge } from './boxOf.ts';
import type { Look } from './branches.ts';
import { isRoot, middleOfColumn, middleOfMain } from './column.ts';
import type { Changed, Left, Level } from './makeRoom.ts';
import { Change, type Space } from './space.ts';

/** How far the middle of a side may lie from that of its topic, to count as level with it. */
const LEVEL = { stood: 3, brought: 12 };

export const isSideLevel = (topic: PTopic, host: RectF, side: readonly RectF[]): boolean =>
  Math.abs(middleOfColumn(topic, side) - host.getCenter().y) <= LEVEL.stood;

/** How a map was before it changed: what people have arranged stays so, and what nobody has touched stays in order. */
export class Past implements Look {
  constructor(
    private readonly changed: Changed,
    private readonly level: Level,
    private readonly arrived: ReadonlySet<PTopic>,
    private readonly left: Left,
  ) {}

  /** Nobody knows how it was, and so neither how its subtopics stood. */
  isNew(topic: PTopic): boolean {
    return this.changed.has(topic) && !this.changed.get(topic);
  }

  /** Who is as large as before has only been hidden. */
  readonly isThere = (topic: PTopic): boolean =>
    this.changeOf(topic) !== Change.shown && !this.isNew(topic) && !this.arrived.has(topic);

  readonly changeOf = (topic: PTopic): Change => {
    if (!this.changed.has(topic)) return Change.none;
    const before = this.changed.get(topic);
    const isSame = before && isAsLarge(before, boxOf(topic)) && !this.arrived.has(topic);
    return isSame ? Change.shown : Change.changed;
  };

  readonly goneFrom = (topic: PTopic): readonly Space[] => this.left.get(topic) ?? [];

  /** The middle of a topic that grows may pass its own subtopics. */
  readonly boxOf = (topic: PTopic): RectF => this.changed.get(topic)?.getCopy() ?? boxOf(topic);

  /**
   * How far the middle of a side belongs below that of its topic; nothing where somebody has arranged it otherwise. Also
   * takes where subtopics stood that are gone.
   */
  levelOf(topic: PTopic, side: readonly PTopic[], gone: readonly RectF[]): number | undefined {
    if (side.some((child) => this.level.has(child))) return 0;
    const offset = (boxes: readonly RectF[]) =>
      middleOfColumn(topic, boxes) - this.boxOf(topic).getCenter().y;
    const wasThere = (child: PTopic) => !this.isNew(child) && !this.arrived.has(child);
    const former = [...side.filter(wasThere).map(this.boxOf), ...gone];
    if (former.length > 0 && wasThere(topic))
      return isSideLevel(topic, this.boxOf(topic), former) ? offset(former) : undefined;
    const told = offset(side.map(this.boxOf));
    if (isRoot(topic)) return told;
    const isAt = (level: number) => Math.abs(told - level) <= LEVEL.brought;
    // Whoever has placed them knows better, unless that was done one by one.
    if (wasThere(topic)) return isAt(0) ? told : 0;
    // A branch that comes as a whole keeps its shape. Only the sizes of its topics may be others here, and what were main
    // topics are none any more.
    return isAt(0) || isAt(middleOfMain(side.length)) ? 0 : undefined;
  }
}
