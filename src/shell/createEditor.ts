/** Builds the parts of the editor and hands them to each other. */
import { outerWindow } from '../foundation/browser/outerWindow.ts';
import { ChangeSignal } from '../foundation/changeSignal.ts';
import { isForReading, type Settings } from '../foundation/settings.ts';
import type { MindMap } from '../model/live/map.ts';
import { connectClipboardAndDrops } from './connectClipboardAndDrops.ts';
import { createInteraction, type Interaction } from './createInteraction.ts';
import { createMapView } from './createMapView.ts';
import { createSpace } from './createSpace.ts';
import { createWebCloud } from './createWebCloud.ts';
import type { Editor } from './editor.ts';
import type { ErrorHook } from './errorHook.ts';
import { FileFormats } from './fileFormats.ts';
import type { HostNotifier } from './hostNotifier.ts';
import { embeddedMap, orvella } from './hostPage.ts';
import { lateParts, lazyUploads } from './lazy.ts';
import { createHandover } from './maps/handover.ts';
import { HostMaps } from './maps/hostMaps.ts';
import { MapIdentity } from './maps/identity.ts';
import { Importing } from './maps/importing.ts';
import { MainController } from './maps/mainController.ts';
import { MapSaver } from './maps/mapSaver.ts';
import { AppNavigator } from './maps/navigator.ts';
import { outlivePage } from './maps/outlivePage.ts';
import { loadPageInFrame } from './maps/pageInFrame.ts';
import { Reopener } from './maps/reopener.ts';
import { Answers } from './maps/service/answers.ts';
import { ServiceClient, tellClosed } from './maps/service/client.ts';
import { pictureUploads } from './maps/service/pictures.ts';
import { thisBrowser } from './maps/sharing/browser.ts';
import { personInCookie, Sharing } from './maps/sharing/sharing.ts';
import { WebMaps } from './maps/webMaps.ts';
import { createPageServices } from './pageServices/pageServices.ts';
import { PngExporter } from './pngExporter.ts';
import { showMap } from './showMap.ts';
import { Speaker } from './spoken/speaker.ts';
import { ui } from './ui.ts';

export interface EditorParts {
  readonly settings: Settings;
  readonly host: HostNotifier;
  readonly errors: ErrorHook;
}

export function createEditor({ settings, host, errors }: EditorParts): Editor {
  const pageGlobals = orvella();
  const identity = new MapIdentity();
  const service = new ServiceClient((address, options) => fetch(address, options));
  const activitySignal = new ChangeSignal();
  const activeMap = (): MindMap | null => controller.activeMap;
  const machine = () => interaction.machine;
  const { view, pictures, ports } = createMapView({ settings, host, errors, identity, activeMap, machine });
  // Passed to most parts. The types of their parameters tell what each of them uses.
  const shown = { settings, host, ui, identity, service, activitySignal, activeMap, view, ports };
  const webCloud = createWebCloud({ ...shown, machine });
  const interaction: Interaction = createInteraction({ ...shown, hooks: pageGlobals, webCloud });
  const common = { ...shown, interaction };

  const ofHost = { ...pageGlobals.core };
  const quit = () => interaction.machine.quit();
  const drags = { searchEngineHost: settings.searchEngineHost, ui, quit };
  // Changes the host's object rather than replacing it, since scripts of the host may hold a reference to it.
  const services = Object.assign(pageGlobals.core ?? {}, createPageServices(settings, drags, ofHost));
  pageGlobals.core = services;
  const isMobile = services.isMobile.any();
  const space = createSpace({ ...common, errors, frames: ports.frames, isMobile });
  interaction.machine.add(space.states);

  const browser = thisBrowser();
  const sharing = new Sharing({
    ...common,
    browser,
    flags: pageGlobals,
    // On pages without a service, reading `document.cookie` may throw.
    person: settings.standsAlone ? '' : personInCookie(document.cookie),
    isReading: () => isForReading(settings),
    onAllSaved: (map) => controller.beginSave(map)(),
    onRoomGone: (session) => void reopener.onRoomGone(session),
    activity: {
      isBusy: () => machine().isBusyWith(),
      holds: (item) => machine().isBusyWith(item),
      seenText: (item) => machine().seenText(item),
    },
  });
  const png = new PngExporter(host);
  const speaker = new Speaker((text) => void ui.onBackendEvent('onSpoken', text));
  const controller: MainController = new MainController({
    identity,
    ports,
    show: (map) => showMap(map, editor, speaker, webCloud),
    thumbnail: (map) => png.getBase64(map) || undefined,
  });
  const page = outerWindow();
  const navigator = new AppNavigator(page, settings, window);
  const answers = new Answers(navigator, ui);
  const handover = createHandover(common);
  const formats = new FileFormats(ports.library);
  const forMaps = {
    ...common,
    answers,
    controller,
    formats,
    handover,
    navigator,
    page,
    sharing,
  };
  const mapSaver = new MapSaver({
    ...forMaps,
    browser,
    // A PNG of a large map may be too long for a page that is being left.
    drawSmall: (map) => png.getBase64(map, undefined, 'image/jpeg'),
  });
  const hostMaps = new HostMaps({ ...forMaps, embeddedMap });
  const importing = new Importing({ ...forMaps, hostMaps, mapSaver, tellClosed });
  const webMaps = new WebMaps({
    ...forMaps,
    importing,
    mapSaver,
    loadPageInFrame,
    showWhole: () => view.map && view.viewportOf(view.map).showOpened(),
    maybeBeginQuickTour: () => void interaction.maybeBeginTour(),
  });
  const reopener: Reopener = new Reopener({ ...forMaps, mapSaver, webMaps, loadPageInFrame });

  const uploads = lazyUploads(settings, pictureUploads(service, identity, settings), activeMap);
  const parts = { ...forMaps, hostMaps, importing, pictures, png, mapSaver, services, space, webMaps };
  const editor: Editor = { ...parts, ...lateParts(parts, errors, service, uploads) };
  connectClipboardAndDrops(editor, uploads, ofHost);
  outlivePage(editor, navigator, reopener, activitySignal);
  return editor;
}
