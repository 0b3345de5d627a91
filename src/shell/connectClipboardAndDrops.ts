import { MAP_INPUTS } from '../foundation/browser/mapInputs.ts';
import { Point, type SurfacePoint } from '../foundation/geometry/point.ts';
import { isForReading } from '../foundation/settings.ts';
import { systemClipboard } from '../importExport/clipboard/systemClipboard.ts';
import { dropHandlers } from '../importExport/drops.ts';
import type { PictureUploads } from '../importExport/pictureUploads.ts';
import type { Editor } from './editor.ts';
import type { ClipboardEvents } from './pageServices/clipboardEvents.ts';
import type { PageServices } from './pageServices/pageServices.ts';
import { withProgress } from './withProgress.ts';

/** Lets people copy from the open map, and paste and drop things there. Functions that a host has set for this are kept. */
export function connectClipboardAndDrops(
  { controller, ui, handover, interaction, services, settings, view }: Editor,
  uploads: PictureUploads,
  ofHost: Partial<PageServices>,
): void {
  const activeMap = () => controller.activeMap;
  /** Returns undefined before a map is open, and during the guided tour. */
  const freeMachine = () => (activeMap() && !interaction.machine.isGuided ? interaction.machine : undefined);
  const clipboard: Partial<ClipboardEvents> = systemClipboard({
    settings,
    activeMap,
    isListening() {
      const machine = freeMachine();
      // The browser's own menu copies and pastes without Ctrl.
      const isByMenu = machine?.isInState('IdleState') && document.activeElement?.matches(MAP_INPUTS);
      return isByMenu || (machine?.isInState('MultiSelectionState') ?? false);
    },
    showingNew: (paste) => interaction.machine.showingNew(paste),
    withProgress: (paste) => void withProgress(ui, 'pasting', paste),
    tell: (words) => void ui.onBackendEvent('onStepNews', words),
  });
  Object.assign(services.manipulator, clipboard, ofHost.manipulator);
  const drops = dropHandlers({
    activeMap,
    isReady() {
      const machine = freeMachine();
      if (!machine || isForReading(settings)) return false;
      // An open note blocks the map, which still takes drops.
      return machine.isInState('IdleState') || machine.isInState('BlockedState') || handover.isTyping;
    },
    pointOn(map, { pageX, pageY }) {
      const point: SurfacePoint = new Point(pageX, pageY).times(view.ratio);
      return view.viewportOf(map).mapFromSurface(point);
    },
    uploads,
    // While the user is typing on the map, the view must not move.
    showingNew: (add) => (handover.isTyping ? add() : interaction.machine.showingNew(add)),
    endProgress: () => ui.onProgressFinishing('uploading', false),
    tell: (message) => ui.showConstraintWarning({ message }),
  });
  Object.assign(services.research, drops, ofHost.research);
}
