import { wantsLessMotion } from '../foundation/browser/device.ts';
import { isTourWanted } from '../foundation/browser/tourWish.ts';
import type { ChangeSignal } from '../foundation/changeSignal.ts';
import { isForReading, type Settings } from '../foundation/settings.ts';
import { Keys } from '../interaction/input/keys.ts';
import { type HoverHooks, MapInput } from '../interaction/input/mapInput.ts';
import { BlockedState } from '../interaction/machine/blockedState.ts';
import { StateMachine } from '../interaction/machine/stateMachine.ts';
import type { StateMachineParts } from '../interaction/machine/stateMachineParts.ts';
import { IdleState } from '../interaction/states/idleState.ts';
import { ReaderIdleState } from '../interaction/states/readerIdleState.ts';
import type { QuickTour } from '../interaction/tour/quickTour.ts';
import { presentingStates } from '../presentation/replays/presentingStates.ts';
import { Replays } from '../presentation/replays/replays.ts';
import type { UiHooks } from '../ui/hooks.ts';
import type { MindMapView } from '../view2d/mapView.ts';
import type { HostNotifier } from './hostNotifier.ts';

/** Handles what the user does on the open map with pointer and keys. */
export interface Interaction {
  readonly machine: StateMachine;
  readonly input: MapInput;
  /** Begins the guided tour if the page before this one has asked for it. */
  maybeBeginTour(): Promise<void>;
  endTour(): void;
}

interface InteractionParts {
  readonly settings: Settings;
  readonly activitySignal: ChangeSignal;
  readonly view: MindMapView;
  readonly ui: UiHooks;
  readonly host: HostNotifier;
  readonly hooks: HoverHooks;
  readonly webCloud: StateMachineParts['webCloud'];
}

const NO_TOUR = 'The guided tour could not be loaded.';

export function createInteraction(parts: InteractionParts): Interaction {
  const { settings, activitySignal, view, ui, host, hooks, webCloud } = parts;
  const keys = new Keys();
  // A guess until the first press on the map: a toolbar button may open text input before, and a screen keyboard needs room.
  settings.actionWasFinger = matchMedia('(pointer: coarse)').matches;
  const replays = new Replays({
    view,
    ui,
    wantsLessMotion,
  });
  const machine = new StateMachine({
    view,
    keys,
    replays,
    settings,
    activitySignal,
    ui,
    host: {
      openLink: (address) => host.openLink(address),
      onTapOnMap: () => host.send('onTapOnMap'),
      doShowUserInputMenu: (...text) => host.send('doShowUserInputMenu', ...text),
      onInputTextDismissed: () => host.send('onInputTextDismissed'),
    },
    webCloud,
    idle(item) {
      if (!view.map) return new BlockedState();
      return isForReading(settings) ? new ReaderIdleState() : new IdleState(item);
    },
  });
  machine.add(presentingStates(replays));
  const input = new MapInput({
    machine,
    keys,
    hooks,
    ratio: () => view.ratio,
    ui,
  });
  let tour: QuickTour | undefined;
  const maybeBeginTour = async () => {
    const { tourCanvas } = view;
    if (!tourCanvas || !isTourWanted()) return;
    try {
      const [{ QuickTour }, { TourVeil }, { tourMemory, tourUi }] = await Promise.all([
        import('../interaction/tour/quickTour.ts'),
        import('../view2d/tour/tourVeil.ts'),
        import('./tourUi.ts'),
        ui.loadTour(),
      ]);
      if (!tour) {
        const veil = new TourVeil(tourCanvas);
        input.watch(tourCanvas);
        tour = new QuickTour({
          machine,
          veil,
          ui: tourUi(ui, settings),
          memory: tourMemory,
          prepareQuickTour: () => view.prepareQuickTour(veil),
        });
      }
      tour.beginIfWanted();
    } catch (error) {
      console.error(error);
      ui.showConstraintWarning({ message: [NO_TOUR] });
    }
  };
  const endTour = () => tour?.toggle(false);
  return { machine, input, maybeBeginTour, endTour };
}
