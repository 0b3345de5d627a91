/** The page object that the core calls: it answers the hooks with the page's parts. */

import type { LaunchEditor } from '../exchange/photoEditing.ts';
import type { Device } from '../foundation/device.ts';
import { isForReading, type Settings } from '../foundation/settings.ts';
import { atRest } from '../foundation/timers.ts';
import type { NextStep } from '../interaction/machine/parts.ts';
import type { HistoryReach } from '../model/live/ports.ts';
import type { ImageProvider } from '../shell/pageServices/imageSearch.ts';
import { backend } from './backend.ts';
import { byId, find, show } from './dom.ts';
import { drawSprites } from './dress.ts';
import { keepAlive } from './files/keepAlive.ts';
import { rescueMap } from './files/rescue.ts';
import { noteChange, showLinks, showOwnLink } from './files/sharing.ts';
import type { ConstraintWarning, FrontEnd, MapInputHooks, PageEvents } from './hooks.ts';
import { fieldOfHost } from './keys/focus.ts';
import { keysOfMap } from './keys/hints.ts';
import { keepKeysFromPage } from './keys/keyboard.ts';
import { showAlert } from './overlays/alert.ts';
import { sendEarlyKeys } from './overlays/earlyKeys.ts';
import { letLayersKeepKeys } from './overlays/layer.ts';
import { showMapNews, showUnclosedNews, takeBackMapNews } from './overlays/mapNews.ts';
import { showForNow, showNews, takeBackNews } from './overlays/news.ts';
import { askYesOrNo } from './overlays/question.ts';
import { CHANGES_KEPT, noticeOf } from './overlays/warnings.ts';
import { Page } from './page.ts';
import { selectedBox } from './panels/place.ts';
import { buildParts, type Parts } from './parts.ts';
import { launchPhotoEditor } from './photo/photoEditor.ts';
import { showTools } from './presenting/bars.ts';
import { leaveMode, showCreation } from './presenting/modes.ts';
import { showSlides } from './presenting/slides.ts';
import { show3Dmenus, showFlight, showPlaces, tellHowToSteer } from './presenting/space.ts';
import { LateSearch } from './research/lateSearch.ts';
import type { SelectionNotice } from './selectionRecords.ts';
import { speak } from './spoken.ts';
import { absentControls } from './toolbar/absent.ts';
import { hideNames, showAlone, showCompany } from './toolbar/company.ts';
import { freeArea } from './toolbar/freeArea.ts';
import { fitToolbar, showForSelection } from './toolbar/toolbar.ts';

const NEXT_STEPS: Readonly<Record<NextStep, string>> = {
  otherEnd: 'Now choose the other end of the relationship.',
  anotherEnd: 'A relationship needs another end: arrow keys lead there.',
  pictureSize: 'Drag an edge, or press the arrow keys and Enter.',
  hangOrLay: 'Red ring: make it a subtopic. Green ring: put it beside.',
};

const stepFor = (step: NextStep, { isMobile }: Device) =>
  isMobile && step === 'pictureSize' ? 'Drag an edge to change the size.' : NEXT_STEPS[step];

/** What the page does at each event; nothing where it has no use for one. */
type EventAnswers = { readonly [N in keyof PageEvents]: ((value: PageEvents[N]) => void) | null };

/** What belongs to such a step on the map reaches so far around the selected item, in pixels. */
const AROUND_ITEM = 80;

/** An error is read before the page leaves. */
const READING = 5000;

interface PageHost {
  readonly settings: Settings;
  readonly device: Device;
  /** Puts the keyboard into the map's hidden input, so that copy and paste reach the core. */
  focusMap(): void;
  /** Gives the core the page's photo editor. */
  offerPhotoEditor(launch: LaunchEditor): void;
  /** Where pictures are searched, by the provider's name. */
  imageProvider(name: string): ImageProvider | undefined;
}

function showColours({ colours }: Parts, { t, b, a, fill = '', color = '' }: SelectionNotice): void {
  if (t || b) {
    colours.setColour('colorPickerTopicBoundaryFillColor', fill);
    colours.setColour(t ? 'colorPickerTopicFillColor' : 'colorPickerBoundaryFillColor', fill);
  } else if (!a) colours.setColour('colorPickerBackgroundFillColor', color);
}

/** The map has all keys during the guided tour, which tells of each step; nothing when it is over. */
function followTour(text: string | null): void {
  keepKeysFromPage(text !== null);
  byId('controls').classList.toggle('guided', text !== null);
  if (text) speak(text);
}

/** Undo and redo, the open panel and the toolbar show how things are after a change. */
function followHistory(parts: Parts, { canUndo, canRedo }: HistoryReach): void {
  find('undo')?.setAttribute('aria-disabled', String(!canUndo));
  find('redo')?.setAttribute('aria-disabled', String(!canRedo));
  const selection = backend.getSelectionStates();
  showColours(parts, selection);
  showForSelection(selection);
  parts.panels.refresh();
}

export function createFrontEnd(host: PageHost): FrontEnd {
  const { settings, device, focusMap, offerPhotoEditor, imageProvider } = host;
  const page = new Page(settings, device);
  const mapGetsKeys = () => {
    if (settings.useSystemClipboard) focusMap();
  };
  let parts: Parts | undefined;
  const tour: FrontEnd['quickTourLibrary'] = { states: [] };

  // Before the core looks whether there is something to save. Some phones only tell that the page is being hidden.
  for (const event of ['beforeunload', 'pagehide']) {
    window.addEventListener(event, () => parts?.panels.write(), { capture: true });
  }

  const closeEverything = () => {
    hideNames();
    parts?.colours.close();
    parts?.panels.closeAll();
  };

  function warn(warning: ConstraintWarning): void {
    page.endSaving(false);
    if (warning.isKept) {
      showNews(CHANGES_KEPT);
      return;
    }
    const notice = noticeOf(warning);
    if (!notice) return;
    const { paragraphs, leaveFor, discards } = notice;
    const message = showAlert(leaveFor ? 'danger' : 'warning', paragraphs);
    if (!leaveFor) return;
    void rescueMap(page, message);
    page.letGo();
    setTimeout(() => (discards ? backend.webCleanMap() : page.leave(leaveFor)), READING);
  }

  const inputHooks: MapInputHooks = {};
  const openText: FrontEnd['triggerUserInputMenu'] = (...text) => inputHooks.inputMenuWorker?.show(...text);

  const events: EventAnswers = {
    onActivatedMap() {
      showTools(page);
      showUnclosedNews();
      // Otherwise they wait until the message of progress has gone.
      if (!page.progress.isShown) queueMicrotask(sendEarlyKeys);
      atRest()
        .then(() => parts?.later.load())
        .catch(console.error);
    },
    onChangedHistory(reach) {
      if (parts) followHistory(parts, reach);
      noteChange(reach.canUndo);
    },
    onResize() {
      parts?.panels.place();
      parts?.colours.place();
      parts?.textBox.follow();
      frontEnd.ReSearch.onResize();
    },
    onTextMoved: (place) => parts?.textBox.goTo(place),
    doHandIn: () => parts?.panels.write(),
    doGoOnInNote(place) {
      page.cursorInNote = place;
    },
    onNextStep(step) {
      const note = byId('next_step');
      note.classList.remove('low');
      note.textContent = step ? stepFor(step, device) : '';
      const { bottom } = note.getBoundingClientRect();
      note.classList.toggle('low', step !== null && selectedBox().top < bottom + AROUND_ITEM);
      // A tool that was pressed by keys may have it.
      if (step) mapGetsKeys();
    },
    onSpoken: speak,
    onTourStep: followTour,
    canSocial: (isAllowed) => show('social_share', isAllowed),
    onShared: (copy) => showLinks(page, copy),
    onWorkingAlone: showAlone,
    onStored() {
      takeBackNews(CHANGES_KEPT);
      // The message of the save goes first: it would take the next one along.
      setTimeout(() => page.endSaving(true));
    },
    onMapNews: showMapNews,
    onStepNews: showForNow,
    onNewsOver: takeBackMapNews,
    onStartedCreation: showCreation,
    onSteered3D: () => tellHowToSteer(''),
    onStartedPresentation3D: () => showFlight(true),
    onChangedPlaces3D: (change) => showPlaces(change === 'recorded'),
    // The page's own panel follows the history.
    onChangedLinks: (links) => inputHooks.onChangedLinks?.(links),
    // These are shown by pages of hosts alone.
    onChangedCustomProperties: null,
    doStartCustomProperties: null,
    doStartLinks: () => parts?.panels.openBy('icon_link'),
  };

  const frontEnd = Object.assign(inputHooks, {
    ...page.frontEnd,
    ReSearch: new LateSearch({ hooks: inputHooks, provider: imageProvider, mapGetsKeys }),
    loadFrame: page.progress,
    quickTourLibrary: tour,
    async loadTour() {
      // A host may have put its own steps there.
      if (tour.states.length === 0) tour.states = (await import('./tour/steps.ts')).TOUR_STEPS;
    },
    libFlags: { buttonsResolveMap: {} },

    create() {
      // The first message of progress has taken its place, unless a host shows them.
      find('beginning')?.remove();
      letLayersKeepKeys();
      drawSprites();
      parts = buildParts(page, mapGetsKeys, (text) => frontEnd.ReSearch.onIdeaChanged(text));
      // A host may have put a text box of its own there.
      inputHooks.inputMenuWorker?.init();
      inputHooks.inputMenuWorker ??= parts.textBox;
      frontEnd.ReSearch.init();
      offerPhotoEditor(launchPhotoEditor);
      document.body.classList.toggle('mobile', device.isMobile);
      for (const surface of ['myCanvas', 'myCanvasQT', 'myCanvas3D']) {
        find(surface)?.addEventListener('contextmenu', (event) => event.preventDefault());
      }
    },
    start() {
      const isDemoUser = backend.isDemoUser();
      fitToolbar(
        absentControls({ settings, device, isDemoUser, hasNotes: frontEnd.isNotesEditorCompatible() }),
      );
      // A map that is opened for reading has a small toolbar of its own in this place.
      if (isForReading(settings)) {
        show('menu', false);
        byId('zoom_menu').classList.add('spare');
      }
      // Some pages of hosts have both these tools and the small toolbar on the map, which stands at the window's edge.
      if (settings.glassen === 3) byId('controls').style.setProperty('--inset-left', '2.5rem');
      if (settings.web && !isDemoUser && !backend.isAnonymousUser()) keepAlive();
      showOwnLink(page);
      byId('map_keys').textContent = keysOfMap(isForReading(settings));
      window.focus();
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      mapGetsKeys();
    },

    freeArea,
    touchDown() {
      // A press beside a dialog of the notes editor closes that, and the note stays.
      if (frontEnd.isNotesDialogOpen()) return false;
      const hasClosed = parts?.panels.isAnyOpen === true;
      frontEnd.closeAllPanelsColorpickers(true);
      mapGetsKeys();
      return hasClosed;
    },
    closeAllPanelsColorpickers(unconditional) {
      const isWriting =
        fieldOfHost() !== null ||
        ['link_panel', 'notes_panel', 'userInputHolder'].some((id) => !byId(id).hidden);
      // The text box of a host may also stand around the page.
      if (unconditional || (!isWriting && document.hasFocus())) closeEverything();
    },
    /** Readers have no tool for notes, and may have no pointer for the mark on the topic. */
    kBEnter() {
      if (inputHooks.onKBEnter) inputHooks.onKBEnter();
      else if (isForReading(settings) && backend.getValueForNotes()) parts?.panels.openBy('icon_notes');
    },
    // Turns of the wheel over the page's own controls never get here (see `keepPresses`).
    wheelMe: (event) => !inputHooks.onWheel || inputHooks.onWheel(event),
    show3Dmenus,
    triggerStartNotes: () => parts?.panels.openBy('icon_notes'),
    triggerUserInputMenu: openText,
    writesLetters: (): boolean =>
      frontEnd.triggerUserInputMenu === openText && inputHooks.inputMenuWorker === parts?.textBox,
    isNotesDialogOpen: () => parts?.later.notes?.isDialogOpen ?? false,
    cursorInNote: () => parts?.later.notes?.cursor,
    isNotesEditorCompatible: () => !settings.hideNotes && 'isContentEditable' in document.body,

    onProgressStarting(kind) {
      if (kind === 'saving') takeBackNews(CHANGES_KEPT);
      page.progress.begin(kind);
    },
    onProgressFinishing(kind) {
      page.progress.close();
      // A save that worked has been told before. A host may tell of the others itself.
      if (kind === 'saving' || kind === 'creating') setTimeout(() => page.endSaving(false));
      // The map may have got the keyboard under the message, which gives it back to whoever had it before.
      if (!parts?.later.notes?.goOn() && document.activeElement === document.body) mapGetsKeys();
    },
    showConstraintWarning: warn,
    askYesOrNo(question) {
      // A save that ends with a question has not stored the map.
      page.endSaving(false);
      return askYesOrNo(question);
    },

    onSelectionChanged(selection) {
      closeEverything();
      if (parts) showColours(parts, selection);
      showForSelection(selection);
      frontEnd.ReSearch.onIdeaChanged(selection.text);
    },
    onPropertyChanged({ color = '' }) {
      parts?.colours.setColour('colorPickerBackgroundFillColor', color);
    },
    onCollaborators(names, me) {
      showCompany(names, me);
    },
    onBackendEvent(name, value) {
      events[name]?.(value);
      return true;
    },

    onEndedPresentation() {
      showSlides(false);
      backend.presentationStop();
    },
    onEndedPresentation3D: () => showFlight(false),
    onEndedCreation: () => leaveMode('icon_creation_presentation'),
  } satisfies Omit<FrontEnd, keyof MapInputHooks>);
  page.frontEnd = frontEnd;
  return frontEnd;
}
