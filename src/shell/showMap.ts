import type { MindMap } from '../model/live/map.ts';
import type { Editor } from './editor.ts';
import type { Speaker } from './spoken/speaker.ts';
import { ui } from './ui.ts';

/** Shows a map that has just opened, and lets the user work on it. */
export function showMap(
  map: MindMap,
  { interaction, ports, sharing, view }: Pick<Editor, 'interaction' | 'ports' | 'sharing' | 'view'>,
  speaker: Speaker,
  webCloud: { mapChanged(): void },
): void {
  const { input, machine, endTour } = interaction();
  endTour();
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
