import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { boxOf, isAsLarge } from './boxOf.ts';
import { type Gone, type Look, NOTHING_GONE, NOW } from './branches.ts';
import { isRoot, middleOfColumn, middleOfMain } from './column.ts';
import type { Besides, Changed } from './makeRoom.ts';
import { Change } from './space.ts';

/** How far the middle of a side may lie from that of its topic, to count as level with it. */
const LEVEL = { stood: 3, brought: 12 };

export const isSideLevel = (topic: PTopic, host: RectF, side: readonly RectF[]): boolean =>
  Math.abs(middleOfColumn(topic, side) - host.getCenter().y) <= LEVEL.stood;

/** How a map was before it changed: what people have arranged stays so, and what nobody has touched stays in order. */
export class Past implements Look {
  constructor(
    private readonly changed: Changed,
    private readonly besides: Besides,
  ) {}

  /** Nobody knows how it was, and so neither how its subtopics stood. */
  isNew(topic: PTopic): boolean {
    return this.changed.has(topic) && !this.changed.get(topic);
  }

  hasArrived(topic: PTopic): boolean {
    return this.besides.arrived.has(topic);
  }

  /** It hung there, but may have been hidden. */
  readonly wasThere = (topic: PTopic): boolean => !this.isNew(topic) && !this.besides.arrived.has(topic);

  /** What a folded topic hid takes no room beside it, but has kept its shape. */
  readonly isThere = (topic: PTopic): boolean =>
    this.wasThere(topic) &&
    (!this.wasHidden(topic) || (topic.pTarent !== null && this.wasHidden(topic.pTarent)));

  private wasHidden(topic: PTopic): boolean {
    return this.changeOf(topic) === Change.shown;
  }

  readonly changeOf = (topic: PTopic): Change => {
    if (this.besides.left.has(topic) || this.besides.bounded.has(topic)) return Change.changed;
    if (!this.changed.has(topic)) return Change.none;
    const before = this.changed.get(topic);
    const isSame = before && isAsLarge(before, boxOf(topic)) && !this.besides.arrived.has(topic);
    return isSame ? Change.shown : Change.changed;
  };

  readonly goneFrom = (topic: PTopic): Gone => this.besides.left.get(topic) ?? NOTHING_GONE;

  readonly isBounded = (topic: PTopic): boolean => this.besides.bounded.get(topic) ?? NOW.isBounded(topic);

  /** The middle of a topic that grows may pass its own subtopics. */
  readonly boxOf = (topic: PTopic): RectF => this.changed.get(topic)?.getCopy() ?? boxOf(topic);

  isByMany(side: readonly PTopic[]): boolean {
    return side.some((child) => this.besides.level.has(child));
  }

  /**
   * How far the middle of a side belongs below that of its topic; nothing where somebody has arranged it otherwise. Also
   * takes where subtopics stood that are gone.
   */
  levelOf(topic: PTopic, side: readonly PTopic[], gone: readonly RectF[]): number | undefined {
    if (this.isByMany(side) && !isRoot(topic)) return 0;
    const offset = (boxes: readonly RectF[]) =>
      middleOfColumn(topic, boxes) - this.boxOf(topic).getCenter().y;
    const former = [...side.filter(this.wasThere).map(this.boxOf), ...gone];
    if (former.length > 0 && this.wasThere(topic))
      return isSideLevel(topic, this.boxOf(topic), former) ? offset(former) : undefined;
    const told = offset(side.map(this.boxOf));
    if (isRoot(topic)) return told;
    const isAt = (level: number) => Math.abs(told - level) <= LEVEL.brought;
    // Whoever has placed them knows better, unless that was done one by one.
    if (this.wasThere(topic)) return isAt(0) ? told : 0;
    // A branch that comes as a whole keeps its shape. Only the sizes of its topics may be others here, and what were main
    // topics are none any more.
    return isAt(0) || isAt(middleOfMain(side.length)) ? 0 : undefined;
  }
}
