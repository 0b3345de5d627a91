import { isForReading } from '../foundation/settings.ts';
import { whenIdle } from '../foundation/timers.ts';
import { announce } from './announce.ts';
import { backend } from './backend.ts';
import { byId, show } from './dom.ts';
import { showLinks, warnAtFirstChange } from './files/shareLinks.ts';
import type { Ui, UiEvents } from './hooks.ts';
import { keepKeysFromPage } from './keys/keyboard.ts';
import { removeMessage, showBriefMessage } from './overlays/messages.ts';
import { showNextStep } from './overlays/nextStep.ts';
import { sendEarlyKeys } from './overlays/sendEarlyKeys.ts';
import { removeMapNews, showMapNews, showUnclosedNews } from './overlays/showMapNews.ts';
import { CHANGES_KEPT } from './overlays/warnings.ts';
import type { PageActions } from './pageActions.ts';
import { showFlight, showPlaces, tellHowToSteer } from './presenting/bar3D.ts';
import { showTools } from './presenting/bars.ts';
import { showCreation } from './presenting/replayButtons.ts';
import { showConnectionTrouble } from './toolbar/collaborators.ts';
import { showStepsOfMap } from './toolbar/undoTools.ts';
import { showSelection, type Widgets } from './widgets.ts';

/** What the page does at each event; null for events that it ignores. */
export type EventAnswers = { readonly [N in keyof UiEvents]: ((value: UiEvents[N]) => void) | null };

export function eventAnswers(
  page: PageActions,
  parts: Widgets,
  ui: Pick<Ui, 'ReSearch' | 'onChangedLinks'>,
  returnFocusToMap: () => void,
): EventAnswers {
  const { colors, panelLoader, panels, textBox } = parts;
  const refresh = () => {
    // An iOS host has tools of its own for the selection.
    if (!page.settings.iOS) showSelection(parts, backend.getSelectionStates());
    panels.refresh();
  };
  return {
    onActivatedMap() {
      showTools(page);
      showUnclosedNews();
      // While a progress message is open, keys are kept until it closes.
      if (!page.progress.isShown) queueMicrotask(sendEarlyKeys);
      whenIdle()
        .then(() => panelLoader.load())
        .catch(console.error);
    },
    onChangedHistory(steps) {
      showStepsOfMap(steps);
      refresh();
      warnAtFirstChange(steps.canUndo);
    },
    doRefresh: refresh,
    onResize() {
      panels.place();
      colors.place();
      textBox.follow();
      ui.ReSearch.onResize();
    },
    onTextMoved: (place) => textBox.goTo(place),
    doHandIn: () => panels.submit(),
    doGoOnInNote(place) {
      page.cursorInNote = place;
    },
    onNextStep(step) {
      showNextStep(step, page.device);
      // A tool that was pressed by a key may still have the focus.
      if (step) returnFocusToMap();
    },
    onSpoken: announce,
    // The map has all keys during the guided tour.
    onTourStep(text) {
      keepKeysFromPage(text !== null);
      byId('controls').classList.toggle('guided', text !== null);
      if (text) announce(text);
    },
    canSocial: (isAllowed) => show('social_share', isAllowed),
    onShared: (copy) => showLinks(page, copy),
    onWorkingAlone: (isAlone) => showConnectionTrouble(isAlone, isForReading(page.settings)),
    onStored() {
      removeMessage(CHANGES_KEPT);
      // Waits until the progress message of the save has closed: what follows the save may show the next one.
      setTimeout(() => page.endSaving(true));
    },
    onMapNews: showMapNews,
    onStepNews: showBriefMessage,
    onNewsOver: removeMapNews,
    onStartedCreation: showCreation,
    onSteered3D: () => tellHowToSteer(''),
    onStartedPresentation3D: () => showFlight(true),
    onChangedPlaces3D: (change) => showPlaces(change === 'recorded'),
    // For hosts. The page refreshes its own panel at every change.
    onChangedLinks: (links) => ui.onChangedLinks?.(links),
    // Only pages of hosts show custom properties.
    onChangedCustomProperties: null,
    doStartCustomProperties: null,
    doStartLinks: () => panels.openBy('icon_link'),
  };
}
