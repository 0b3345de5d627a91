import { selectionClear } from '../../model/live/selection.ts';
import type { GestureArgs, KeyArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { SelectionBaseState } from './selectionBaseState.ts';

/**
 * Ctrl or the command key is held: taps select several items, and letters are commands. The browser's own shortcuts still
 * work, except those that are handled here.
 */
export class MultiSelectionState extends SelectionBaseState {
  hold(): void {
    if (this.press && !this.press.topic) this.go('SelectionRectangleState', this.press.start);
  }

  drag({ center }: GestureArgs): void {
    if (!this.press) return;
    const { start, topic } = this.press;
    if (topic) this.go('PreDragSelectionState', start, center, topic);
    else if (this.keys.shift) this.go('SelectionRectangleState', start);
    else this.go('MultiSelectionPrePanState', start, center);
  }

  doubletap(): void {
    selectionClear(this.map);
  }

  /** Zooms the map as without Ctrl. The browser's own zoom with Ctrl would enlarge the whole page. */
  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  kb_ctrl(): void {
    this.goIdle();
  }

  kb_super(args: KeyArgs): void {
    args.preventOriginal();
    this.goIdle();
  }

  shortcut(args: ShortcutArgs): void {
    this.runShortcut(args);
  }
}
