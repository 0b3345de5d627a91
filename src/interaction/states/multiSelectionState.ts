import type { GestureArgs, KeyArgs, WheelArgs } from '../machine/events.ts';
import { MultiBaseState } from './multiBaseState.ts';

/**
 * Ctrl or the command key is held: taps select several items, and letters are commands. The browser keeps its own
 * shortcuts, but for those that are answered here.
 */
export class MultiSelectionState extends MultiBaseState {
  hold(): void {
    if (this.press && !this.press.topic) this.go('SelectionRectangleState', this.press.start);
  }

  drag({ center }: GestureArgs): void {
    if (!this.press) return;
    const { start, topic } = this.press;
    if (topic) this.go('MultiDragTopicsState', topic);
    else if (this.keys.shift) this.go('SelectionRectangleState', start);
    else this.go('ForMultiPanMapState', start, center);
  }

  doubletap(): void {
    this.mapVC.unSelectAll();
  }

  /** As without Ctrl: else the browser would enlarge its controls with the map. */
  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  kb_ctrl(): void {
    this.goIdle();
  }

  kb_super(args: KeyArgs): void {
    args.original_PreventAndStop();
    this.goIdle();
  }

  kb_z_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  kb_z(): void {
    if (this.keys.shift) this.mapVC.redo();
    else this.mapVC.undo();
  }

  kb_super_z_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  kb_super_z(): void {
    this.kb_z();
  }

  kb_y_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  kb_y(): void {
    this.mapVC.redo();
  }

  kb_super_y_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  kb_super_y(): void {
    this.mapVC.redo();
  }

  /** The browser's clipboard events do the work where they are used. */
  get #hasOwnClipboard(): boolean {
    return !this.settings.useSystemClipboard;
  }

  kb_x_down(args: KeyArgs): void {
    if (this.keys.shift || this.#hasOwnClipboard) args.original_PreventAndStop();
  }

  kb_x(): void {
    if (this.keys.shift) this.mapVC.detachSelectedTopics();
    else if (this.#hasOwnClipboard) this.mapVC.cutSelected();
  }

  kb_c_down(args: KeyArgs): void {
    if (this.#hasOwnClipboard) args.original_PreventAndStop();
  }

  kb_c(): void {
    if (this.#hasOwnClipboard) this.mapVC.copySelected();
  }

  kb_v_down(args: KeyArgs): void {
    if (this.#hasOwnClipboard) args.original_PreventAndStop();
  }

  kb_v(): void {
    if (this.#hasOwnClipboard) this.mapVC.pasteSelected();
  }

  kb_a_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  /** With Shift topics only, with Space all others. */
  kb_a(): void {
    const { shift, space } = this.keys;
    this.mapVC.selectAll(shift || !space, !shift, !shift);
  }

  kb_b_down(args: KeyArgs): void {
    if (this.keys.shift) args.original_PreventAndStop();
  }

  kb_b(): void {
    const { mapVC } = this;
    if (this.keys.shift) mapVC.setSelected(mapVC.createBoundary(mapVC.p.selectedTopics));
  }

  kb_r_down(args: KeyArgs): void {
    if (this.keys.shift) args.original_PreventAndStop();
  }

  kb_r(): void {
    if (this.keys.shift) this.mapVC.startRelation();
  }
}
