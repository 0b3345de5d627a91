import { LookupMenuAction } from '../../model/properties/viewEnums.ts';
import { closeLookupMenu, highlightLookupMenu, openLookupMenu } from '../../view2d/menus/lookupMenu.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** A button of the web search menu is pressed. What counts is the button under the pointer at the release. */
export class LookupMenuState extends InteractionState {
  constructor(private readonly action: LookupMenuAction) {
    super();
  }

  override onEntry(): void {
    openLookupMenu(this.map, this.action);
    if (!this.map.overlays.lookupMenuAction) this.goIdle();
  }

  override onExit(): void {
    closeLookupMenu(this.map);
  }

  drag({ center }: GestureArgs): void {
    highlightLookupMenu(this.map, this.onMap(center));
  }

  override release(args: GestureArgs): void {
    super.release(args);
    const action = highlightLookupMenu(this.map, this.onMap(args.center));
    this.goIdle();
    if (action === LookupMenuAction.none) return;
    const { webCloud } = this.machine.parts;
    if (action === LookupMenuAction.lookUp) webCloud.lookup();
    else webCloud.explore(action);
  }
}
