import type { Settings } from '../foundation/settings.ts';
import type { MindMap } from '../model/live/map.ts';
import type { UiNotices } from '../model/live/ports.ts';
import type { UiEvents, UiHooks } from '../ui/hooks.ts';
import type { HostNotifier } from './hostNotifier.ts';
import { colorOf } from './records/selected.ts';
import { selectionStates } from './records/selectionState.ts';

interface Listeners {
  readonly settings: Pick<Settings, 'iOS'>;
  readonly host: Pick<HostNotifier, 'send'>;
  readonly ui: Pick<UiHooks, 'onSelectionChanged' | 'onPropertyChanged' | 'onBackendEvent'>;
  activeMap(): MindMap | null;
}

/**
 * Events that the page also gets when another user has changed the map. On all others it may close panels or end text input, so
 * it gets them only for the user's own edits. After changes by others it gets `doRefresh`.
 */
const OF_OTHERS: ReadonlySet<keyof UiNotices | keyof UiEvents> = new Set([
  'onPropertyChanged',
  'onChangedLinks',
  'onChangedCustomProperties',
]);

/** Passes events of the open map to the page. On iOS the host draws the toolbars, so it gets some of them instead. */
export function eventsToUi({ settings, host, ui, activeMap }: Listeners): UiNotices {
  const mayTell = (name: keyof UiNotices | keyof UiEvents) =>
    OF_OTHERS.has(name) || !activeMap()?.journal.isSyncing;
  return {
    onSelectionChanged() {
      if (!mayTell('onSelectionChanged')) return;
      const map = activeMap();
      const states = map ? selectionStates(map) : {};
      if (settings.iOS) host.send('onSelectionChanged', states);
      else ui.onSelectionChanged(states);
    },
    onPropertyChanged() {
      if (!mayTell('onPropertyChanged')) return;
      const map = activeMap();
      const states = map ? { color: colorOf(map.bgColor) } : {};
      if (settings.iOS) host.send('onPropertyChanged', states);
      else ui.onPropertyChanged(states);
    },
    onBackendEvent(name, value) {
      if (mayTell(name)) ui.onBackendEvent(name, value);
    },
  };
}
