import type { Settings } from '../foundation/settings.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { PageNotices } from '../model/live/ports.ts';
import type { PageHooks } from '../page/hooks.ts';
import type { ExternalNotifier } from './hostNotifier.ts';
import { colorOf } from './records/selected.ts';
import { selectionStates } from './records/selectionState.ts';

interface Listeners {
  readonly settings: Pick<Settings, 'iOS'>;
  readonly host: Pick<ExternalNotifier, 'send'>;
  readonly frontEnd: Pick<PageHooks, 'onSelectionChanged' | 'onPropertyChanged' | 'onBackendEvent'>;
  activeMap(): PMapDocument | null;
}

/** What the open map tells. On iOS the host draws the toolbars, so it hears of changes in the page's place. */
export function pageNotices({ settings, host, frontEnd, activeMap }: Listeners): PageNotices {
  return {
    onSelectionChanged() {
      const map = activeMap();
      const states = map ? selectionStates(map) : {};
      if (settings.iOS) host.send('onSelectionChanged', states);
      else frontEnd.onSelectionChanged(states);
    },
    onPropertyChanged() {
      const map = activeMap();
      const states = map ? { color: colorOf(map.bgColor) } : {};
      if (settings.iOS) host.send('onPropertyChanged', states);
      else frontEnd.onPropertyChanged(states);
    },
    onBackendEvent: (name, value) => void frontEnd.onBackendEvent(name, value),
  };
}
