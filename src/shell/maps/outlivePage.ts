import { frameOfPage, outerWindow } from '../../foundation/browser/outerWindow.ts';
import type { ChangeSignal } from '../../foundation/changeSignal.ts';
import type { Editor } from '../editor.ts';
import type { AppNavigator } from './navigator.ts';
import { storeForNextPage } from './nextPage.ts';
import { whenLongHidden } from './pageInFrame.ts';
import type { Reopener } from './reopener.ts';

/** Keeps the map, and what is being typed, when the page is hidden, left, ended by the browser or shown again. */
export function outlivePage(
  { controller, ui, handover, mapSaver, sharing, view }: Editor,
  navigator: AppNavigator,
  reopener: Reopener,
  activitySignal: ChangeSignal,
): void {
  const page = outerWindow();
  // The map's room keeps all changes for whoever opens the map next.
  navigator.hasUnsavedWork = () =>
    controller.hasChanges && !sharing.sessionOf(controller.activeMap)?.makeChangesSafe();
  const bringTypedToMap = () => {
    ui.onBackendEvent('doHandIn', null);
    handover.commitText();
  };
  const keepTyped = () => controller.activeMap && mapSaver.keepTyped(handover.typed);
  document.addEventListener('input', keepTyped);
  // Also when text input has ended, as the user may have discarded the text.
  activitySignal.subscribe(keepTyped);
  // Phones may end a hidden page without any further event, so what is being typed goes to the map now.
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) return;
    bringTypedToMap();
    mapSaver.sendPicture();
  });
  view.beforePrint = bringTypedToMap;
  navigator.whenLeaving = () => {
    bringTypedToMap();
    // Not only at `pagehide`: the browser has requested the next page by then, which may be the list of maps.
    mapSaver.tellClosedUnlessChanged();
    mapSaver.sendPicture();
  };
  if (frameOfPage()) whenLongHidden(() => void reopener.replaceOuterPage());
  window.addEventListener('pagehide', ({ persisted: mayComeBack }) => {
    // After a reload, the new page restores what the user was doing.
    if (!navigator.hasLeft)
      storeForNextPage({ mapKey: controller.identity.mapKey, inHand: handover.commitText() });
    if (mayComeBack) mapSaver.tellClosedUnlessChanged();
    else mapSaver.tellClosed();
  });
  window.addEventListener('pageshow', ({ persisted: cameBack }) => {
    if (!cameBack) return;
    if (controller.hasChanges && !navigator.hasLeft) {
      void mapSaver.separateNewMap();
      // The browser has kept the page as it was left, with the message that it was closing.
      ui.onProgressFinishing('closing', false);
    } else page.location.reload();
  });
}
