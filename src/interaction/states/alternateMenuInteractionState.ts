import { LookupMenuAction } from '../../model/properties/viewEnums.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

const { none, lookUp } = LookupMenuAction;

/** A button of the web search menu is pressed. What counts is the button under the pointer at the release. */
export class AlternateMenuInteractionState extends InteractionState {
  constructor(private readonly action: LookupMenuAction) {
    super();
  }

  override onEntry(): void {
    const topic = this.mapVC.maybePositionAlternateMenu(this.action);
    if (this.action === none || !topic) this.goIdle();
  }

  override onExit(): void {
    this.mapVC.hideAlternateMenu();
  }

  /** Lights the button under the pointer. */
  drag({ center }: GestureArgs): void {
    this.mapVC.hitTestAlternateMenu(center);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    const action = this.mapVC.hitTestAlternateMenu(args.center);
    this.goIdle();
    if (action === none) return;
    const { webCloud } = this.machina.parts;
    if (action === lookUp) webCloud.lookup();
    else webCloud.explore(action);
  }
}
