/** Builds the parts of the editor and hands them to each other. */

import { systemClipboard } from '../exchange/systemClipboard.ts';
import type { Settings } from '../foundation/settings.ts';
import { pageClock } from '../foundation/timers.ts';
import { createHistory } from '../history/history.ts';
import { GlobalLibrary } from '../model/live/library.ts';
import type { MapPorts } from '../model/live/ports.ts';
import { GlobalStyleLibrary } from '../model/live/styleLibrary.ts';
import { FrameLoop, pageFrames } from '../presentation/liveliness/frameLoop.ts';
import { MindMapView } from '../view2d/mapView.ts';
import { PictureStore } from '../view2d/pictureStore.ts';
import { TextMeasurer } from '../view2d/textMeasurer.ts';
import type { Editor } from './editor.ts';
import type { ErrorHook } from './errorHook.ts';
import { frontEnd } from './frontEnd.ts';
import { createHands, type Hands } from './hands.ts';
import { HostMaps } from './hostMaps.ts';
import type { ExternalNotifier } from './hostNotifier.ts';
import { embeddedMap, orvella } from './hostPage.ts';
import { MapIdentity } from './identity.ts';
import { Importing } from './importing.ts';
import { MainController } from './mainController.ts';
import { AppNavigator } from './navigator.ts';
import { pageNotices } from './pageNotices.ts';
import { createPageServices } from './pageServices/pageServices.ts';
import { PngExporter } from './pngExporter.ts';
import { SavedMaps } from './savedMaps.ts';
import { Answers } from './service/answers.ts';
import { letGo, ServiceClient } from './service/client.ts';
import { WebMaps } from './webMaps.ts';

export interface Around {
  readonly settings: Settings;
  readonly host: ExternalNotifier;
  readonly errors: ErrorHook;
}

const canvasOf = (id: string) => document.getElementById(id) as HTMLCanvasElement | null;

export function createEditor({ settings, host, errors }: Around): Editor {
  const page = orvella();
  const services = createPageServices(settings.useSystemClipboard);
  page.core = services;

  const canvas = canvasOf('myCanvas');
  if (!canvas) throw new Error('The page has no canvas for the map');
  const view = new MindMapView({
    settings,
    canvas,
    tourCanvas: canvasOf('myCanvasQT'),
    canvas3D: canvasOf('myCanvas3D'),
    page: {
      beforeResize: () => frontEnd.closeAllPanelsColorpickers(false),
      afterResize: () => void frontEnd.onBackendEvent('onResize', null),
    },
  });
  const frames = new FrameLoop({
    frames: pageFrames,
    clock: pageClock,
    draw: () => view.draw(),
    report: (error) => errors.report(error),
  });
  const pictures = new PictureStore({
    settings,
    askHost: (address, type) => host.send('getResourceBySendingBack', address, type),
    needsRender: () => frames.needsRender(),
  });

  const png = new PngExporter(host);
  const identity = new MapIdentity();
  const ports: MapPorts = {
    settings,
    surroundings: {
      clock: pageClock,
      iOS: settings.iOS,
      enrichmentIsOn: () => settings.spiderOn || settings.vivoOn,
    },
    frames,
    measurer: new TextMeasurer(),
    page: pageNotices({ settings, host, frontEnd, activeMap: () => controller.activeMap }),
    pictures,
    library: new GlobalLibrary(page, settings),
    styles: new GlobalStyleLibrary(page.ovglobal_StyleLibrary ?? {}, settings),
    activeMapKey: () => identity.mapKey,
    user: () => identity.user,
    partsFor: (map) => ({
      stack: createHistory(map, { alert: (text) => alert(text) }),
      screen: view.viewportOf(map),
    }),
  };

  let madeHands: Hands | undefined;
  // Not before the first map: what hands may do follows from the way in which that is opened.
  const hands = () => {
    madeHands ??= createHands({ settings, view, frontEnd, hooks: page, animation: frames.animation });
    return madeHands;
  };
  const controller: MainController = new MainController({
    identity,
    ports,
    show(map) {
      hands().input.losePress();
      view.activate(map);
    },
    thumbnail: (map) => png.getBase64(map) || undefined,
    letGo,
  });
  const isListening = () => {
    const { keys, machina } = hands();
    return (keys.ctrl || keys.super) && !machina.isIt('BlockedState');
  };
  const activeMap = () => controller.activeMap;
  Object.assign(services.manipulator, systemClipboard({ settings, activeMap, isListening }));
  const importing = new Importing({ controller, ports, frontEnd });
  const navigator = new AppNavigator(window, settings);
  const answers = new Answers(navigator, frontEnd);
  const service = new ServiceClient((address, options) => fetch(address, options));
  const savedMaps = new SavedMaps({ controller, service, answers, navigator, frontEnd, settings });
  // The list of maps is asked for before this page is hidden, but not every page is told that it may be going.
  navigator.whenLeaving = () => savedMaps.letGo();
  window.addEventListener('pagehide', () => savedMaps.letGo());
  return {
    settings,
    host,
    frontEnd,
    ports,
    pictures,
    png,
    view,
    controller,
    services,
    importing,
    hands,
    hostMaps: new HostMaps({ controller, ports, host, settings, embeddedMap }),
    savedMaps,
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
      page: window,
    }),
  };
}
