import { PageMode } from '../foundation/pageMode.ts';
import { ReaderMenuGate } from '../interaction/states/readerMenuGate.ts';
import type { MindMap } from '../model/live/map.ts';
import { hasReaderMenu } from '../view2d/menus/readerMenu.ts';
import type { Editor } from './editor.ts';
import type { Speaker } from './spoken/speaker.ts';
import { ui } from './ui.ts';

/** Shows a map that has just opened, and lets the user work on it. */
export function showMap(
  map: MindMap,
  { host, interaction, mapSaver, ports, settings, sharing, view }: Editor,
  speaker: Speaker,
  webCloud: { mapChanged(): void },
): void {
  const { input, machine, endTour } = interaction;
  // What a host has set up on the page before its first map, such as a listener for keys, gets each event before the map.
  if (!view.map) input.listen(view.canvas);
  endTour();
  // The address of the first map decides whether the page is for reading.
  if (hasReaderMenu(settings)) {
    const openProduct = () => {
      if (settings.pageMode === PageMode.readOnly) void mapSaver.closeWithoutSaving();
      else host.openLink(new URL(settings.gettingStartedUrl, document.baseURI).href);
    };
    machine.setGate(new ReaderMenuGate(openProduct));
  }
  webCloud.mapChanged();
  // What the user was doing belongs to the map before: a text still open must not land in this one.
  input.cancelPress();
  if (view.map) machine.commands.globalPresentationLeave(view.map);
  if (!sharing.sessionOf(map)) sharing.leave();
  view.activate(map);
  speaker.follow(map);
  machine.goIdle();
  ui.onBackendEvent('onActivatedMap', null);
  const viewport = view.viewportOf(map);
  // The tools that the page shows only now may cover the middle.
  viewport.keepMiddle();
  viewport.showOpened();
  ports.frames.animation.endUnlessForShow();
}
