/** What the interaction states use of the rest of the program. */
import type { ChangeSignal } from '../../foundation/changeSignal.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { Replays } from '../../presentation/replays/replays.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import type { MindMapView } from '../../view2d/mapView.ts';
import type { KeyName } from '../input/keyNames.ts';
import type { InteractionState } from './state.ts';

/** Which keys are held now. */
export interface HeldKeys {
  readonly shift: boolean;
  readonly ctrl: boolean;
  readonly super: boolean;
  readonly space: boolean;
  isHeld(key: KeyName): boolean;
}

/**
 * What the page asks the user to do next: choose the other end of a relationship (`anotherEnd`: not the item where it starts),
 * set the size of a picture, or say whether a topic that was dropped on another becomes its child.
 */
export type NextStep = 'otherEnd' | 'anotherEnd' | 'pictureSize' | 'hangOrLay';

export interface StateMachineParts {
  view: Pick<MindMapView, 'map' | 'toolTip' | 'viewportOf'>;
  keys: HeldKeys;
  /** The machine and its states write `actionDown` and `actionWasFinger` here. */
  settings: Settings;
  /** Notified when the user begins or ends an action. Other code waits here until no action is under way. */
  activitySignal: ChangeSignal;
  ui: Pick<
    UiHooks,
    | 'kBEnter'
    | 'onBackendEvent'
    | 'takeText'
    | 'touchDown'
    | 'triggerStartNotes'
    | 'triggerUserInputMenu'
    | 'writesLetters'
  >;
  /** A native app around the page. */
  host: {
    /** Without a native app, opens a new window. */
    openLink(address: string): void;
    onTapOnMap(): void;
    doShowUserInputMenu(x: number, y: number, text: string, selectAll: boolean): void;
    /** Text input has ended without a text. */
    onInputTextDismissed(): void;
  };
  /** Searches the web for the selected topic. `done` is called when all results have their place on the map. */
  webCloud: {
    /** `detail` says how many results to add, from 1 (few) to 3 (all). */
    explore(detail: number, done?: () => void): void;
    lookup(done?: () => void): void;
    /** Called when a topic gets its first text from the user. */
    tryAutomaticLookUp(topic: Topic): void;
  };
  replays: Pick<Replays, 'stop'>;
  /** Creates the idle state, for editing or for reading. A command that follows may act on `item`. */
  idle(item?: MapItem | null): InteractionState;
}
