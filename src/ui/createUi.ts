/** The object by which the core calls the page: implements the hooks with the widgets. */

import type { Device } from '../foundation/browser/device.ts';
import { isForReading, type Settings } from '../foundation/settings.ts';
import type { LaunchEditor } from '../importExport/photoEditing.ts';
import type { ImageProvider } from '../shell/pageServices/imageSearch.ts';
import { backend } from './backend.ts';
import { byId, find } from './dom.ts';
import { type EventAnswers, eventAnswers } from './eventAnswers.ts';
import { keepAlive } from './files/keepAlive.ts';
import { tellWarning } from './files/rescue.ts';
import { showOwnLink } from './files/shareLinks.ts';
import type { MapInputHooks, Ui } from './hooks.ts';
import { fieldOfHost } from './keys/focus.ts';
import { keysOfMap } from './keys/hints.ts';
import { removeMessage } from './overlays/messages.ts';
import { placeNextStep } from './overlays/nextStep.ts';
import { askYesOrNo } from './overlays/question.ts';
import { CHANGES_KEPT } from './overlays/warnings.ts';
import { PageActions } from './pageActions.ts';
import { launchPhotoEditor } from './photo/launchPhotoEditor.ts';
import { show3Dmenus, showFlight } from './presenting/bar3D.ts';
import { leaveMode } from './presenting/replayButtons.ts';
import { showSlides } from './presenting/slidesBar.ts';
import { SearchLoader } from './research/searchLoader.ts';
import { hideNames, showCollaborators } from './toolbar/collaborators.ts';
import { freeArea } from './toolbar/freeArea.ts';
import { fitToolbar } from './toolbar/toolbar.ts';
import { buildWidgets, showSelection, type Widgets } from './widgets.ts';

interface UiParts {
  readonly settings: Settings;
  readonly device: Device;
  /** Puts the keyboard into the map's hidden input, so that copy and paste reach the core. */
  focusMap(): void;
  /** Gives the core the page's photo editor. */
  offerPhotoEditor(launch: LaunchEditor): void;
  /** Where pictures are searched, by the provider's name. */
  imageProvider(name: string): ImageProvider | undefined;
}

const isWriting = () =>
  fieldOfHost() !== null || ['link_panel', 'notes_panel', 'userInputHolder'].some((id) => !byId(id).hidden);

export function createUi({ settings, device, focusMap, offerPhotoEditor, imageProvider }: UiParts): Ui {
  const page = new PageActions(settings, device);
  const returnFocusToMap = () => {
    if (settings.useSystemClipboard) focusMap();
  };
  let parts: Widgets | undefined;
  let answers: EventAnswers | undefined;
  const tour: Ui['quickTourLibrary'] = { states: [] };

  // Sends open texts to the core before it checks for unsaved changes. Some phones fire only `pagehide`.
  for (const event of ['beforeunload', 'pagehide']) {
    window.addEventListener(event, () => parts?.panels.submit(), { capture: true });
  }

  const closeEverything = () => {
    hideNames();
    parts?.colors.close();
    parts?.panels.closeAll();
  };

  // Hosts may put their own in the place of any hook, so each is called by way of this object.
  const ui = {} as Ui;
  const openText: Ui['triggerUserInputMenu'] = (...text) => ui.inputMenuWorker?.show(...text);
  page.ui = Object.assign(ui, {
    ...page.ui,
    ReSearch: new SearchLoader({ hooks: ui, provider: imageProvider, returnFocusToMap }),
    loadFrame: page.progress,
    quickTourLibrary: tour,
    async loadTour() {
      // A host may have put its own steps there.
      if (tour.states.length === 0) tour.states = (await import('./tour/steps.ts')).TOUR_STEPS;
    },
    libFlags: { buttonsResolveMap: {} },

    create() {
      // The message of `editor.html`. The first progress message has replaced it, unless a host shows these itself.
      find('beginning')?.remove();
      parts = buildWidgets(page, ui, returnFocusToMap);
      answers = eventAnswers(page, parts, ui, returnFocusToMap);
      offerPhotoEditor(launchPhotoEditor);
    },
    start() {
      fitToolbar(page, ui.isNotesEditorCompatible());
      if (settings.web && !backend.isDemoUser() && !backend.isAnonymousUser()) keepAlive();
      showOwnLink();
      byId('map_keys').textContent = keysOfMap(isForReading(settings));
      window.focus();
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      returnFocusToMap();
    },

    freeArea,
    touchDown() {
      // A press beside a dialog of the notes editor closes that, and the note stays.
      if (ui.isNotesDialogOpen()) return false;
      const hasClosed = parts?.panels.isAnyOpen === true;
      ui.closeAllPanelsColorpickers(true);
      returnFocusToMap();
      return hasClosed;
    },
    closeAllPanelsColorpickers(unconditional) {
      // A host's text box may also be in a page around this one, which then has no focus.
      if (unconditional || (!isWriting() && document.hasFocus())) closeEverything();
    },
    /** Readers have no tool for notes, and may have no pointer for the mark on the topic. */
    kBEnter() {
      if (ui.onKBEnter) ui.onKBEnter();
      else if (isForReading(settings) && backend.getValueForNotes()) parts?.panels.openBy('icon_notes');
    },
    // Turns of the wheel over the page's own controls never get here (see `keepPressesFromMap`).
    wheelMe: (event) => !ui.onWheel || ui.onWheel(event),
    show3Dmenus,
    triggerStartNotes: () => parts?.panels.openBy('icon_notes'),
    triggerUserInputMenu: openText,
    takeText: (old, text) => parts?.textBox.take(old, text) ?? false,
    writesLetters: (): boolean =>
      ui.triggerUserInputMenu === openText && ui.inputMenuWorker === parts?.textBox,
    isNotesDialogOpen: () => parts?.panelLoader.notes?.isDialogOpen ?? false,
    cursorInNote: () => parts?.panelLoader.notes?.cursor,
    isNotesEditorCompatible: () => !settings.hideNotes && 'isContentEditable' in document.body,

    onProgressStarting(kind) {
      if (kind === 'saving') removeMessage(CHANGES_KEPT);
      page.progress.begin(kind);
    },
    onProgressFinishing(kind) {
      page.progress.close();
      // Ends a save that failed, since a host may show the warning itself. `onStored` has ended one that succeeded.
      if (kind === 'saving' || kind === 'creating') setTimeout(() => page.endSaving(false));
      // By closing, the message returns the focus to where it was before, although the map may have got it meanwhile.
      if (!parts?.panelLoader.notes?.restoreCursor() && document.activeElement === document.body)
        returnFocusToMap();
    },
    showConstraintWarning: (warning) => tellWarning(page, warning),
    askYesOrNo(question) {
      // A save that ends with a question has not stored the map.
      page.endSaving(false);
      return askYesOrNo(question);
    },

    onSelectionChanged(selection) {
      closeEverything();
      if (parts) showSelection(parts, selection);
      placeNextStep();
      ui.ReSearch.onIdeaChanged(selection.text);
    },
    onPropertyChanged: ({ color = '' }) => parts?.colors.setColor('colorPickerBackgroundFillColor', color),
    onCollaborators: showCollaborators,
    onBackendEvent(name, value) {
      answers?.[name]?.(value);
      return true;
    },

    onEndedPresentation() {
      showSlides(false);
      backend.presentationStop();
    },
    onEndedPresentation3D: () => showFlight(false),
    onEndedCreation: () => leaveMode('icon_creation_presentation'),
  } satisfies Omit<Ui, keyof MapInputHooks>);
  return ui;
}
