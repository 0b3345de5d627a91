import { afterThisEvent } from '../../foundation/timers.ts';
import { isTopic, type MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectionAdd, selectOnly } from '../../model/live/selection.ts';
import { IndicatorType } from '../../model/properties/viewEnums.ts';
import type { GestureArgs, KeyArgs } from '../machine/events.ts';
import { IdleBaseState } from './idleBaseState.ts';
import { itemAt } from './itemAt.ts';

/** The idle state of maps that may only be read. */
export class ReaderIdleState extends IdleBaseState {
  protected dragTopic(): void {
    this.go('AfterTouchReleaseState');
  }

  protected dragHeld(topic: Topic | null): void {
    if (topic && !topic.isSelected) selectionAdd(this.map, topic);
    this.go('AfterTouchReleaseState');
  }

  protected click({ center }: GestureArgs): MapItem | null | undefined {
    const item = itemAt(this.map, this.onMap(center));
    if (!isTopic(item)) return item;
    if (!this.openIndicator(item, center)) this.showProperties(item);
    return undefined;
  }

  /** Opens the topic's note (by way of the page), or without one its link. With Shift, always opens the link. */
  override kb_enter(args: KeyArgs): void {
    const topic = this.map.lastSelectedTopic;
    const hasNote = topic?.box.measures.indicatorKinds.includes(IndicatorType.note);
    if (topic && (this.keys.shift || !hasNote)) this.openLink(topic);
    else super.kb_enter(args);
  }

  /** Readers have no tool for links, so if there are several, the page lists them. */
  protected override openLink(topic: Topic): number {
    const count = super.openLink(topic);
    if (count > 1) {
      selectOnly(this.map, topic);
      afterThisEvent(() => this.machine.parts.ui.onBackendEvent('doStartLinks', null));
    }
    return count;
  }

  protected doubleClick(): void {
    this.go('AfterTouchReleaseState');
  }
}
