import type { Notice } from '../../foundation/notice.ts';
import { frameOfPage, wholeWindow } from '../../foundation/wholeWindow.ts';
import type { Editor } from '../editor.ts';
import type { AppNavigator } from './navigator.ts';
import { leaveForNextPage } from './nextPage.ts';
import { whenLongUnseen } from './pageOver.ts';

/** Keeps the map, and what is being typed, when the page is hidden, left, ended by the browser or shown again. */
export function outlivePage(
  { controller, frontEnd, handover, savedMaps, sharing, view }: Editor,
  navigator: AppNavigator,
  handNotice: Notice,
): void {
  const page = wholeWindow();
  // The list of maps is asked for before this page is hidden, but not every page is told that it may be going.
  // Whoever opens the map next finds what its room keeps.
  navigator.hasUnsavedWork = () =>
    controller.hasChanges && !sharing.sessionOf(controller.activeMap)?.isInRoom;
  const bringTypedToMap = () => {
    frontEnd.onBackendEvent('doHandIn', null);
    handover.settle();
  };
  const keepTyped = () => controller.activeMap && savedMaps.keepTyped(handover.typed);
  document.addEventListener('input', keepTyped);
  // The text may have been given up.
  handNotice.follow(keepTyped);
  // Phones end pages that nobody sees without another word: what is being typed is on the map by then.
  document.addEventListener('visibilitychange', () => document.hidden && bringTypedToMap());
  view.beforePrint = bringTypedToMap;
  navigator.whenLeaving = () => {
    bringTypedToMap();
    savedMaps.letGoUnlessChanged();
  };
  if (frameOfPage()) whenLongUnseen(() => void sharing.returning?.leaveFrame());
  window.addEventListener('pagehide', ({ persisted: mayComeBack }) => {
    // After a reload, the hands go on where they were.
    if (!navigator.hasLeft)
      leaveForNextPage({ mapKey: controller.identity.mapKey, inHand: handover.settle() });
    if (mayComeBack) savedMaps.letGoUnlessChanged();
    else savedMaps.letGo();
  });
  window.addEventListener('pageshow', ({ persisted: cameBack }) => {
    if (!cameBack) return;
    // The browser has kept the page as it was left, with the message that it was closing.
    if (controller.hasChanges && !navigator.hasLeft) frontEnd.onProgressFinishing('closing', false);
    else page.location.reload();
  });
}
