/** Builds the parts of the editor and hands them to each other. */
import { dropHandlers } from '../exchange/drops.ts';
import { systemClipboard } from '../exchange/systemClipboard.ts';
import { Notice } from '../foundation/notice.ts';
import { Point, type SurfacePoint } from '../foundation/point.ts';
import { isForReading, type Settings } from '../foundation/settings.ts';
import { frameOfPage, wholeWindow } from '../foundation/wholeWindow.ts';
import { ReaderMenuGate } from '../interaction/states/readerMenuGate.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { hasReaderMenu } from '../view2d/menus/readerMenu.ts';
import { createScene } from './createScene.ts';
import { createSpace } from './createSpace.ts';
import { createWebCloud } from './createWebCloud.ts';
import type { Editor } from './editor.ts';
import type { ErrorHook } from './errorHook.ts';
import { FileFormats } from './fileFormats.ts';
import { frontEnd } from './frontEnd.ts';
import { createHands, type Hands } from './hands.ts';
import type { ExternalNotifier } from './hostNotifier.ts';
import { embeddedMap, orvella } from './hostPage.ts';
import { later } from './later.ts';
import { carriedOtherwise, carriedUploads } from './maps/carriedUploads.ts';
import { createHandover } from './maps/handover.ts';
import { HostMaps } from './maps/hostMaps.ts';
import { MapIdentity } from './maps/identity.ts';
import { Importing } from './maps/importing.ts';
import { MainController } from './maps/mainController.ts';
import { AppNavigator } from './maps/navigator.ts';
import { leaveForNextPage } from './maps/nextPage.ts';
import { loadPageOver, whenLongUnseen } from './maps/pageOver.ts';
import { SavedMaps } from './maps/savedMaps.ts';
import { Answers } from './maps/service/answers.ts';
import { letGo, ServiceClient } from './maps/service/client.ts';
import { pictureUploads } from './maps/service/pictures.ts';
import { thisBrowser } from './maps/sharing/browser.ts';
import { personInCookie, Sharing } from './maps/sharing/sharing.ts';
import { WebMaps } from './maps/webMaps.ts';
import type { Manipulator } from './pageServices/clipboard.ts';
import { createPageServices } from './pageServices/pageServices.ts';
import { PngExporter } from './pngExporter.ts';
import { sayingFirst } from './sayingFirst.ts';
import { Speaker } from './spoken/speaker.ts';

export interface EditorParts {
  readonly settings: Settings;
  readonly host: ExternalNotifier;
  readonly errors: ErrorHook;
}

export function createEditor({ settings, host, errors }: EditorParts): Editor {
  const shared = orvella();
  const drags = {
    searchEngineHost: settings.searchEngineHost,
    frontEnd,
    quit: () => void hands().machina.quit(),
  };
  const ofHost = { ...shared.core };
  // Scripts of a host may keep the object itself.
  const services = Object.assign(shared.core ?? {}, createPageServices(settings, drags, ofHost));
  shared.core = services;

  const identity = new MapIdentity();
  const activeMap = (): PMapDocument | null => controller.activeMap;
  let madeHands: Hands | undefined;
  const { view, pictures, ports } = createScene({
    settings,
    host,
    errors,
    identity,
    data: shared,
    activeMap,
    isGuided: () => madeHands?.machina.isGuided ?? false,
    isResting: () => madeHands?.machina.isResting ?? false,
  });
  const png = new PngExporter(host);

  const handNotice = new Notice();
  // Not before the first map: the way in which it is opened decides whether it may be edited.
  const hands = () => {
    if (madeHands) return madeHands;
    madeHands = createHands({ settings, handNotice, view, frontEnd, host, hooks: shared, webCloud });
    madeHands.machina.add(space.states);
    if (hasReaderMenu(settings)) {
      const openProduct = () => {
        if (settings.glassen === 1) void savedMaps.webCleanMap();
        else host.openLink(new URL(settings.gettingStartedUrl, document.baseURI).href);
      };
      madeHands.machina.setGate(new ReaderMenuGate(openProduct));
    }
    return madeHands;
  };
  const service = new ServiceClient((address, options) => fetch(address, options));
  const webCloud = createWebCloud({
    settings,
    identity,
    service,
    view,
    frontEnd,
    activeMap,
    hands,
    handNotice,
  });
  const browser = thisBrowser();
  const sharing = new Sharing({
    browser,
    identity,
    service,
    frontEnd,
    flags: shared,
    // Pages without a service may not even ask for cookies.
    person: settings.standsAlone ? '' : personInCookie(document.cookie),
    isReading: () => isForReading(settings),
    onAllSaved: (map) => controller.beginSave(map)(),
    hand: {
      isBusy: () => madeHands?.machina.holds() ?? false,
      holds: (item) => madeHands?.machina.holds(item) ?? false,
      seenText: (item) => madeHands?.machina.seenText(item),
    },
    handNotice,
  });
  const isMobile = services.isMobile.any();
  const space = createSpace({ settings, errors, view, frames: ports.frames, isMobile, hands });
  const speaker = new Speaker((text) => void frontEnd.onBackendEvent('onSpoken', text));
  const controller: MainController = new MainController({
    identity,
    ports,
    show(map) {
      const { input, machina, mapVC, endTour } = hands();
      endTour();
      webCloud.mapChanged();
      // What the user was doing belongs to the map before: a text still open must not land in this one.
      input.losePress();
      if (view.p) mapVC.globalPresentationLeave();
      if (!sharing.sessionOf(map)) sharing.leave();
      view.activate(map);
      speaker.follow(map);
      machina.setStateIdle();
      frontEnd.onBackendEvent('onActivatedMap', null);
      const screen = view.viewportOf(map);
      // The tools that the page shows only now may cover the middle.
      screen.keepMiddle();
      screen.showOpened();
      ports.frames.animation.maybeFlushOnGoingAnimation();
    },
    thumbnail: (map) => png.getBase64(map) || undefined,
    letGo,
    storeDraft: (map) => void savedMaps.storeDraft(map),
  });
  const isListening = () => {
    if (!controller.activeMap) return false;
    const { machina } = hands();
    return machina.isIt('MultiSelectionState') && !machina.isGuided;
  };
  const clipboard: Partial<Manipulator> = systemClipboard({
    settings,
    activeMap,
    isListening,
    showingNew: (paste) => hands().mapVC.showingNew(paste),
    saying: (paste) => void sayingFirst(frontEnd, 'pasting', paste),
    tell: (words) => void frontEnd.onBackendEvent('onStepNews', words),
  });
  Object.assign(services.manipulator, clipboard, ofHost.manipulator);
  const formats = new FileFormats(ports.library);
  const page = wholeWindow();
  const navigator = new AppNavigator(page, settings, window);
  const answers = new Answers(navigator, frontEnd);
  const importing = new Importing({ controller, ports, service, answers, frontEnd, formats, page });
  const carried = carriedUploads(activeMap);
  const stored = pictureUploads(service, identity, settings);
  const inHost = settings.isInWebView ? carriedOtherwise(stored, carried) : stored;
  const uploads = settings.standsAlone ? carried : inHost;
  const endProgress = () => frontEnd.onProgressFinishing('uploading', false);
  const tell = (message: readonly string[]) => frontEnd.showConstraintWarning({ message });
  const photos = later(async () => {
    const { PhotoEditor } = await import('./photoEditor.ts');
    return new PhotoEditor({
      errors,
      tell,
      services,
      block: () => hands().machina.block(),
      unblock: () => hands().machina.unblock(),
    });
  }, tell);
  const viewerPages = later(async () => {
    const { ViewerPages } = await import('./viewerPages.ts');
    return new ViewerPages({
      frontEnd,
      host,
      identity,
      service,
      tell,
      machina: () => hands().machina,
      draw: (map) => png.getBase64(map),
      services,
      store: () => savedMaps.webSaveMap(false),
      beginSave: (map) => controller.beginSave(map),
    });
  }, tell);
  const imageEditor = later(async () => {
    const { ImageEditor } = await import('../exchange/photoEditing.ts');
    return new ImageEditor({
      activeMap,
      uploads,
      beginProgress: (kind) => frontEnd.onProgressStarting(kind, false),
      endProgress,
      tell,
      launch: (source, save) => void photos((editor) => editor.open(source, save)),
    });
  }, tell);
  const drops = dropHandlers({
    activeMap,
    isReady() {
      if (!controller.activeMap) return false;
      const { machina } = hands();
      // Beside an open note, the map is blocked.
      const isAtRest = machina.isIt('IdleState') || machina.isIt('BlockedState') || handover.isTyping;
      return isAtRest && !machina.isGuided && !isForReading(settings);
    },
    pointOn(map, { pageX, pageY }) {
      const point: SurfacePoint = new Point(pageX, pageY).times(view.ratio);
      return view.viewportOf(map).inverseTransform(point);
    },
    uploads,
    // The view stays under a text that is being written.
    showingNew: (add) => (handover.isTyping ? add() : hands().mapVC.showingNew(add)),
    endProgress,
    tell,
  });
  Object.assign(services.research, drops, ofHost.research);
  const handover = createHandover({ settings, view, frontEnd, hands });
  const savedMaps = new SavedMaps({
    browser,
    controller,
    sharing,
    service,
    answers,
    navigator,
    frontEnd,
    settings,
    handover,
  });
  const editor: Editor = {
    settings,
    host,
    frontEnd,
    ports,
    pictures,
    png,
    photos,
    viewerPages,
    imageEditor,
    view,
    space,
    controller,
    sharing,
    services,
    formats,
    importing,
    hands,
    hostMaps: new HostMaps({ controller, ports, host, settings, embeddedMap }),
    savedMaps,
    handover,
    webMaps: new WebMaps({
      controller,
      service,
      answers,
      navigator,
      frontEnd,
      settings,
      importing,
      ports,
      saved: savedMaps,
      sharing,
      handover,
      handNotice,
      page,
      loadPageOver,
      showWhole: () => view.p && view.viewportOf(view.p).showOpened(),
      maybeBeginQuickTour: () => void hands().maybeBeginTour(),
    }),
  };
  outlivePage(editor, navigator, handNotice);
  return editor;
}

/** Keeps the map, and what is being typed, when the page is hidden, left, ended by the browser or shown again. */
function outlivePage(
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
