/** Brings the editor up: builds its parts, hands them to each other, and opens the first map. */
import { createSettings } from '../foundation/settings.ts';
import { pageClock } from '../foundation/timers.ts';
import { createHistory } from '../history/history.ts';
import { Keys } from '../interaction/input/keys.ts';
import { MapInput } from '../interaction/input/mapInput.ts';
import { Machina } from '../interaction/machine/machina.ts';
import { AState } from '../interaction/machine/state.ts';
import { edit } from '../model/live/edit.ts';
import { isTopic } from '../model/live/item.ts';
import { GlobalLibrary } from '../model/live/library.ts';
import type { MapPorts } from '../model/live/ports.ts';
import { selectOnly } from '../model/live/selection.ts';
import { GlobalStyleLibrary } from '../model/live/styleLibrary.ts';
import { PTopic } from '../model/live/topic.ts';
import { TRMethodAliasEnum as Method } from '../model/properties/edits.ts';
import { ETopicType } from '../model/properties/enums.ts';
import { FrameLoop, pageFrames } from '../presentation/liveliness/frameLoop.ts';
import { MindMapView } from '../view2d/mapView.ts';
import { PictureStore } from '../view2d/pictureStore.ts';
import { renderPng } from '../view2d/png.ts';
import { TextMeasurer } from '../view2d/textMeasurer.ts';
import { bindEntryPoints } from './bind.ts';
import { ErrorHook } from './errorHook.ts';
import { frontEnd } from './frontEnd.ts';
import { ExternalNotifier, type HostScope } from './hostNotifier.ts';
import { orvella } from './hostPage.ts';
import { MapIdentity } from './identity.ts';
import { MainController } from './mainController.ts';
import { AppNavigator } from './navigator.ts';
import {
  menuBG_States,
  menuFont_States,
  menuImage_States,
  menuLine_States,
  menuShapes_States,
} from './records/menuStates.ts';
import { selectionStates } from './records/selectionState.ts';
import { ServiceClient } from './service/client.ts';
import { WebMaps } from './webMaps.ts';

class RestingState extends AState {}

export function boot(): void {
  const settings = createSettings(orvella(), location.href);
  const host = new ExternalNotifier(settings, window as unknown as HostScope);
  const errors = new ErrorHook(host, (text) => alert(text));
  errors.listen(window);

  const canvas = document.getElementById('myCanvas') as HTMLCanvasElement;
  const identity = new MapIdentity();
  const view = new MindMapView({
    settings,
    canvas,
    page: { beforeResize: () => frontEnd.closeAllPanelsColorpickers(false), afterResize: () => {} },
  });
  const frames = new FrameLoop({
    frames: pageFrames,
    clock: pageClock,
    draw: () => view.draw(),
    report: (error) => errors.report(error),
  });
  const ports: MapPorts = {
    settings,
    surroundings: { clock: pageClock, iOS: settings.iOS, enrichmentIsOn: () => false },
    frames,
    measurer: new TextMeasurer(),
    page: {
      onSelectionChanged: () =>
        frontEnd.onSelectionChanged(controller.activeMap ? selectionStates(controller.activeMap) : {}),
      onPropertyChanged: () => frontEnd.onPropertyChanged({}),
      onBackendEvent: (name, value) => frontEnd.onBackendEvent(name, value),
    },
    pictures: new PictureStore({
      settings,
      askHost: (address, type) => host.send('getResourceBySendingBack', address, type),
      needsRender: () => frames.needsRender(),
    }),
    library: new GlobalLibrary(orvella(), settings),
    styles: new GlobalStyleLibrary(orvella().ovglobal_StyleLibrary, settings),
    activeMapKey: () => identity.mapKey,
    user: () => identity.user,
    partsFor: (map) => ({
      stack: createHistory(map, { alert: (text) => alert(text) }),
      screen: view.viewportOf(map),
    }),
  };
  const controller = new MainController({
    identity,
    ports,
    show: (map) => view.activate(map),
    thumbnail: (map) => renderPng(map, { width: 256, height: 256 }).split(',')[1],
  });
  const navigator = new AppNavigator(window, settings);
  const service = new ServiceClient((...args) => fetch(...args));
  const maps = new WebMaps({ controller, service, navigator, page: window, frontEnd, settings });
  const keys = new Keys();
  const machina = new Machina({
    mapVC: { updateLayoutAll() {}, needsRender: () => frames.needsRender(), zoomMap() {} },
    keys,
    settings,
    page: { touchDown: (finger) => frontEnd.touchDown(finger), kbEnter: () => frontEnd.kBEnter() },
    idle: () => new RestingState(),
    isTourOn: () => false,
  });
  const input = new MapInput({
    machina,
    keys,
    hooks: orvella(),
    ratio: () => view.ratio,
    page: { touchDown: (finger) => frontEnd.touchDown(finger), wheel: () => true },
  });
  input.watch(canvas);
  bindEntryPoints(
    globalThis,
    {
      addTopic: (map) => {
        const parent = map.lastSelectedTopic ?? map.central;
        if (!parent) return;
        edit(map, Method.method_Create_Topic, (step) => {
          const topic = new PTopic(map, { topicType: ETopicType.topicElement, text: 'New' }, parent);
          topic.box.setPosition(parent.box.center.plus({ x: 200, y: 0 } as never));
          step.addMethod(topic, [parent.guID, '1', '2', String(topic.box.center)]);
          selectOnly(map, isTopic(topic) ? topic : null);
        });
        map.needsRender();
      },
      undo: (map) => map.stack.undo(),
      redo: (map) => map.stack.redo(),
      webSaveMap(close) {
        frontEnd.onProgressStarting('saving', false);
        void maps.webSaveMap(close);
      },
      webCleanMap: () => void maps.webCleanMap(),
      stackIsOnZero: () => controller.activeMap?.stack.isOnZero ?? true,
      isDemoUser: () => settings.isDemoUser,
      isAnonymousUser: () => settings.isAnonymousUser,
      getActiveMapKey: () => identity.mapKey,
      getActiveMapInstanceId: () => identity.mapInstanceId,
      getActiveMapName: (map) => map.name.getValue(),
      getMapStyles: () => ports.styles.getStyles(),
      machinaQuit: () => void machina.quit(),
      coreSaveMap: (map) => controller.text(map),
      getSelectionStates: selectionStates,
      getMenuShapes_States: menuShapes_States,
      getMenuLine_States: menuLine_States,
      getMenuFont_States: menuFont_States,
      getMenuImage_States: menuImage_States,
      getMenuBG_States: () => menuBG_States(controller.activeMap, settings),
      hasSelectedTopic: (map) => map.selectedTopics.length > 0,
    },
    { activeMap: () => controller.activeMap, quit: () => void machina.quit() },
  );
  if (!settings.isInWebView) frontEnd.onProgressStarting('preparing', false);
  frontEnd.create();
  frames.start();
  if (settings.isInWebView) frontEnd.onProgressFinishing('preparing', false);
  if (settings.startFromQuery) void maps.beginFromQuery();
  host.send('onProgramReady');
  frontEnd.start();
}
