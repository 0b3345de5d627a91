import type { Settings } from '../foundation/settings.ts';
import { Keys } from '../interaction/input/keys.ts';
import { type HoverHooks, MapInput } from '../interaction/input/mapInput.ts';
import { Machina } from '../interaction/machine/machina.ts';
import { AState } from '../interaction/machine/state.ts';
import type { PageHooks } from '../page/hooks.ts';
import type { AnimationSlot } from '../presentation/liveliness/animationSlot.ts';
import { createCommands, type IMindMapViewCommands } from '../view2d/commands.ts';
import type { MindMapView } from '../view2d/mapView.ts';

/** What turns the user's hands into changes of the open map. */
export interface Hands {
  readonly keys: Keys;
  readonly machina: Machina;
  readonly input: MapInput;
  readonly mapVC: IMindMapViewCommands;
}

export interface HandsParts {
  readonly settings: Settings;
  readonly view: MindMapView;
  readonly frontEnd: PageHooks;
  readonly hooks: HoverHooks;
  readonly animation: Pick<AnimationSlot, 'stop'>;
}

class RestingState extends AState {}

export function createHands({ settings, view, frontEnd, hooks, animation }: HandsParts): Hands {
  const keys = new Keys();
  const touchDown = (wasFinger: boolean) => frontEnd.touchDown(wasFinger);
  const mapVC = createCommands(view, {
    machine: {
      quit: () => machina.quit(),
      setStateIdle: () => machina.setStateIdle(),
      go(state) {
        // The other ones present the map, which is off as yet.
        if (state === 'HoverCreateRelationshipState') machina.go(state);
      },
    },
    replays: { playCreation() {}, playMatrices() {}, stop: () => animation.stop() },
  });
  const machina: Machina = new Machina({
    mapVC,
    keys,
    settings,
    page: {
      touchDown,
      kbEnter: () => frontEnd.kBEnter(),
      triggerStartNotes: () => frontEnd.triggerStartNotes(),
      maybeOpenKeyboardWhenUserCreatedTopic() {},
    },
    webCloud: { explore() {}, lookup() {} },
    idle: () => new RestingState(),
    isTourOn: () => false,
  });
  const input = new MapInput({
    machina,
    keys,
    hooks,
    ratio: () => view.ratio,
    page: { touchDown, wheel: (event) => Boolean(frontEnd.wheelMe(event)) },
  });
  input.watch(view.canvas);
  return { keys, machina, input, mapVC };
}
