import { whenIdle } from '../foundation/timers.ts';
import { announce } from './announce.ts';
import { backend } from './backend.ts';
import { byId, find, show } from './dom.ts';
import { showLinks, warnAtFirstChange } from './files/sharing.ts';
import type { FrontEnd, PageEvents } from './hooks.ts';
import { keepKeysFromPage } from './keys/keyboard.ts';
import { sendEarlyKeys } from './overlays/earlyKeys.ts';
import { removeMapNews, showMapNews, showUnclosedNews } from './overlays/mapNews.ts';
import { removeMessage, showBriefMessage } from './overlays/messages.ts';
import { showNextStep } from './overlays/nextStep.ts';
import { CHANGES_KEPT } from './overlays/warnings.ts';
import type { Page } from './page.ts';
import { type Parts, showSelection } from './parts.ts';
import { showTools } from './presenting/bars.ts';
import { showCreation } from './presenting/modes.ts';
import { showFlight, showPlaces, tellHowToSteer } from './presenting/space.ts';
import { showConnectionTrouble } from './toolbar/collaborators.ts';

/** What the page does at each event; nothing where it has no use for one. */
export type EventAnswers = { readonly [N in keyof PageEvents]: ((value: PageEvents[N]) => void) | null };

export function eventAnswers(
  page: Page,
  parts: Parts,
  frontEnd: Pick<FrontEnd, 'ReSearch' | 'onChangedLinks'>,
  returnFocusToMap: () => void,
): EventAnswers {
  const { colours, panelLoader: later, panels, textBox } = parts;
  return {
    onActivatedMap() {
      showTools(page);
      showUnclosedNews();
      // Otherwise they wait until the message of progress has gone.
      if (!page.progress.isShown) queueMicrotask(sendEarlyKeys);
      whenIdle()
        .then(() => later.load())
        .catch(console.error);
    },
    onChangedHistory({ canUndo, canRedo }) {
      find('undo')?.setAttribute('aria-disabled', String(!canUndo));
      find('redo')?.setAttribute('aria-disabled', String(!canRedo));
      showSelection(parts, backend.getSelectionStates());
      panels.refresh();
      warnAtFirstChange(canUndo);
    },
    onResize() {
      panels.place();
      colours.place();
      textBox.follow();
      frontEnd.ReSearch.onResize();
    },
    onTextMoved: (place) => textBox.goTo(place),
    doHandIn: () => panels.submit(),
    doGoOnInNote(place) {
      page.cursorInNote = place;
    },
    onNextStep(step) {
      showNextStep(step, page.device);
      // A tool that was pressed by keys may have it.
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
    onWorkingAlone: showConnectionTrouble,
    onStored() {
      removeMessage(CHANGES_KEPT);
      // The message of the save goes first: it would take the next one along.
      setTimeout(() => page.endSaving(true));
    },
    onMapNews: showMapNews,
    onStepNews: showBriefMessage,
    onNewsOver: removeMapNews,
    onStartedCreation: showCreation,
    onSteered3D: () => tellHowToSteer(''),
    onStartedPresentation3D: () => showFlight(true),
    onChangedPlaces3D: (change) => showPlaces(change === 'recorded'),
    // The page's own panel follows the history.
    onChangedLinks: (links) => frontEnd.onChangedLinks?.(links),
    // These are shown by pages of hosts alone.
    onChangedCustomProperties: null,
    doStartCustomProperties: null,
    doStartLinks: () => panels.openBy('icon_link'),
  };
}
