import type { Point, SurfacePoint } from '../../foundation/geometry/point.ts';
import { edit } from '../../model/live/edit.ts';
import { isAlive } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import {
  mirrorAfterMove,
  moveTypeAmongOthers,
  movingWith,
  recordMove,
} from '../../model/live/placement/moveBranch.ts';
import { centersOf, type FormerCenters } from '../../model/live/placement/offsetWithLine.ts';
import { settleMoved, uncoverOthers } from '../../model/live/placement/settleMoved.ts';
import { selectionAdd } from '../../model/live/selection.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { MoveType } from '../../model/properties/viewEnums.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import { MovingState } from './movingState.ts';
import { TopicGroup } from './topicGroup.ts';

/**
 * The selected topics move together with the pressed one. Their children and callouts stay, unless selected too. But a folded topic
 * takes its branch along.
 */
export class DragSelectionState extends MovingState {
  #group: TopicGroup | undefined;

  #grabOffset: Point | undefined;

  constructor(
    private readonly topic: Topic,
    private readonly press: SurfacePoint,
  ) {
    super();
  }

  protected override get map() {
    return this.topic.map;
  }

  override onEntry(): void {
    if (!this.topic.isSelected) selectionAdd(this.map, this.topic);
    // A single topic moves together with its branch.
    if (this.map.selectedTopics.length === 1) this.go('DragTopicState', this.topic, this.press, 0, this.keys);
  }

  protected begin(): void {
    const { center } = this.topic.box;
    this.#grabOffset ??= center.minus(this.onMap(this.press));
    // The pressed topic comes first: `settleMoved` gathers the others around it.
    const moving = new Set(
      [this.topic, ...this.map.selectedTopics].flatMap((topic) =>
        movingWith(topic, moveTypeAmongOthers(topic)),
      ),
    );
    this.#group = new TopicGroup(center.minus(this.#grabOffset), [...moving]);
    this.map.overlays.draggedTopics = moving;
  }

  drag({ center }: GestureArgs): void {
    this.viewport.panNearEdge(center);
    this.beforeMove();
    this.#group?.moveTo(this.onMap(center));
  }

  dragend(args: GestureArgs): void {
    this.drag(args);
    this.finish();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  protected record(): void {
    const moved = this.#group?.start.filter(({ topic }) => isAlive(topic)) ?? [];
    edit(this.map, EditKind.method_Switch_Selected_Position, (step) => {
      for (const { topic, from } of moved) recordMove(step, topic, from, MoveType.topicOnly);
      const before = new Map(moved.map(({ topic, from }) => [topic, from]));
      const topics = [...before.keys()];
      // Only topics with their whole branch. One that has stayed behind would claim all the space up to its moved topic.
      const whole = topics.filter((topic) => branchWithCallouts(topic).every((each) => before.has(each)));
      const mirrorFrom = (centers: FormerCenters) => {
        for (const root of whole) {
          const oldCenter = centers.get(root);
          const isInside = root.parentTopic && before.has(root.parentTopic);
          if (oldCenter && !isInside)
            mirrorAfterMove(step, { root, oldCenter, moveType: MoveType.branchWithCallouts });
        }
      };
      mirrorFrom(before);
      const dropped = centersOf(topics);
      uncoverOthers(step, topics, whole);
      // A group that was dropped on its parent may be on the other side of that now.
      mirrorFrom(dropped);
      uncoverOthers(step, topics, whole);
      settleMoved(step, this.map, topics, before, whole);
    });
  }
}
