import { LookupMenuAction } from '../../model/properties/viewEnums.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** A button of the web search menu is pressed. What counts is the button under the pointer at the release. */
export class LookupMenuState extends InteractionState {
  constructor(private readonly action: LookupMenuAction) {
    super();
  }

  override onEntry(): void {
    const topic = this.view.offerLookupMenu(this.action);
    if (this.action === LookupMenuAction.none || !topic) this.goIdle();
  }

  override onExit(): void {
    this.view.hideLookupMenu();
  }

  /** Lights the button under the pointer. */
  drag({ center }: GestureArgs): void {
    this.view.hitTestLookupMenu(center);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    const action = this.view.hitTestLookupMenu(args.center);
    this.goIdle();
    if (action === LookupMenuAction.none) return;
    const { webCloud } = this.machine.parts;
    if (action === LookupMenuAction.lookUp) webCloud.lookup();
    else webCloud.explore(action);
  }
}
