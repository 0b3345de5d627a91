import type { ChangeSignal } from '../../foundation/changeSignal.ts';
import { frameOfPage, outerWindow } from '../../foundation/outerWindow.ts';
import type { Editor } from '../editor.ts';
import type { AppNavigator } from './navigator.ts';
import { storeForNextPage } from './nextPage.ts';
import { whenLongHidden } from './pageInFrame.ts';

/** Keeps the map, and what is being typed, when the page is hidden, left, ended by the browser or shown again. */
export function outlivePage(
  { controller, frontEnd, handover, savedMaps, sharing, view }: Editor,
  navigator: AppNavigator,
  handNotice: ChangeSignal,
): void {
  const page = outerWindow();
  // The list of maps is asked for before this page is hidden, but not every page is told that it may be going.
  // Whoever opens the map next finds what its room keeps.
  navigator.hasUnsavedWork = () =>
    controller.hasChanges && !sharing.sessionOf(controller.activeMap)?.areChangesInRoom;
  const bringTypedToMap = () => {
    frontEnd.onBackendEvent('doHandIn', null);
    handover.commitText();
  };
  const keepTyped = () => controller.activeMap && savedMaps.keepTyped(handover.typed);
  document.addEventListener('input', keepTyped);
  // The text may have been given up.
  handNotice.subscribe(keepTyped);
  // Phones end pages that nobody sees without another word: what is being typed is on the map by then.
  document.addEventListener('visibilitychange', () => document.hidden && bringTypedToMap());
  view.beforePrint = bringTypedToMap;
  navigator.whenLeaving = () => {
    bringTypedToMap();
    savedMaps.tellClosedUnlessChanged();
  };
  if (frameOfPage()) whenLongHidden(() => void sharing.reopener?.leaveFrame());
  window.addEventListener('pagehide', ({ persisted: mayComeBack }) => {
    // After a reload, the hands go on where they were.
    if (!navigator.hasLeft)
      storeForNextPage({ mapKey: controller.identity.mapKey, inHand: handover.commitText() });
    if (mayComeBack) savedMaps.tellClosedUnlessChanged();
    else savedMaps.tellClosed();
  });
  window.addEventListener('pageshow', ({ persisted: cameBack }) => {
    if (!cameBack) return;
    // The browser has kept the page as it was left, with the message that it was closing.
    if (controller.hasChanges && !navigator.hasLeft) frontEnd.onProgressFinishing('closing', false);
    else page.location.reload();
  });
}
