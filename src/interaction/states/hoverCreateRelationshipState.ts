import { createRelationship } from '../../model/live/commands/createLines.ts';
import type { MapItem } from '../../model/live/item.ts';
import { setRelationshipPreview } from '../../model/live/overlays.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { KeyCommand } from '../keyTable.ts';
import type { GestureArgs, HoverArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import { itemAt } from './itemAt.ts';

const ARROWS: ReadonlySet<KeyCommand> = new Set(['goUp', 'goDown', 'goLeft', 'goRight']);

/** A relationship leads from the selected item to the pointer, until the user picks its other end. */
export class HoverCreateRelationshipState extends InteractionState {
  #start: MapItem | null = null;

  override onEntry(): void {
    this.#start = this.map.lastSelectedItem;
    if (this.#start) {
      this.machine.parts.ui.onBackendEvent('onNextStep', 'otherEnd');
      this.whenDeleted(this.#start, () => this.goBack());
    } else this.goBack();
  }

  override onExit(): void {
    this.machine.parts.ui.onBackendEvent('onNextStep', null);
    setRelationshipPreview(this.map, null, null);
  }

  /** A lost press doesn't end this state: the user may press again. */
  override onPressCancel(): void {}

  hovermove({ center }: HoverArgs | GestureArgs): void {
    this.viewport.panNearEdge(center);
    setRelationshipPreview(this.map, this.#start, this.onMap(center));
  }

  drag(args: GestureArgs): void {
    this.hovermove(args);
  }

  tap({ center }: GestureArgs): void {
    this.#finish(itemAt(this.map, this.onMap(center)));
  }

  /** Arrows move to the other end and Enter picks it. Any other key but those for writing cancels, and does its usual work. */
  shortcut(args: ShortcutArgs): void {
    const { does } = args.shortcut;
    const { lastSelectedTopic: end } = this.map;
    if (does === 'addSibling') {
      args.preventOriginal();
      if (end === this.#start) this.machine.parts.ui.onBackendEvent('onNextStep', 'anotherEnd');
      else this.#finish(end);
    } else if (ARROWS.has(does)) {
      this.runShortcut(args);
      setRelationshipPreview(this.map, this.#start, this.map.lastSelectedTopic?.getAnchor() ?? null);
    } else this.leaveForShortcut(args);
  }

  kb_esc_down(): void {
    this.goBack();
  }

  #finish(end: MapItem | null): void {
    if (end) selectOnly(this.map, createRelationship(this.map, this.#start, end) ?? end);
    this.goBack();
  }

  dragend(args: GestureArgs): void {
    this.tap(args);
  }

  override quit(): void {
    this.goBack();
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }
}
