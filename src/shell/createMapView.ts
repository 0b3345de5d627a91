/** Builds what a map needs around it: the window that shows it, its frames, pictures and libraries, and its history. */

import { FrameLoop, pageFrames } from '../animation/frameLoop.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { pageClock } from '../foundation/timers.ts';
import { createHistory } from '../history/history.ts';
import type { StateMachine } from '../interaction/machine/stateMachine.ts';
import type { MindMap } from '../model/live/map.ts';
import { GlobalLibrary } from '../model/live/pictures/pictureLibrary.ts';
import type { MapPorts, UndoState } from '../model/live/ports.ts';
import { GlobalStyleLibrary } from '../model/live/styles/styleLibrary.ts';
import { PictureStore } from '../view2d/canvas/pictureStore.ts';
import { TextMeasurer } from '../view2d/canvas/textMeasurer.ts';
import { MindMapView } from '../view2d/mapView.ts';
import type { EditorParts } from './createEditor.ts';
import { eventsToUi } from './eventsToUi.ts';
import { orvella } from './hostPage.ts';
import type { MapIdentity } from './maps/identity.ts';
import { noteWords, slideWords } from './spoken/changeWords.ts';
import { ui } from './ui.ts';

interface CreateMapViewParts extends EditorParts {
  readonly identity: MapIdentity;
  activeMap(): MindMap | null;
  /** Made after the view, on which it works. */
  machine(): StateMachine;
}

const canvasOf = (id: string) => document.getElementById(id) as HTMLCanvasElement | null;

/** The part of the window that toolbars leave free, or null: a host's page may lack the hook. */
function freeArea(): Rect | null {
  const area = orvella().frontend?.freeArea?.();
  return area ? new Rect(area.left, area.top, area.width, area.height) : null;
}

export function createMapView({ settings, host, errors, identity, activeMap, machine }: CreateMapViewParts) {
  const libraries = orvella();
  const canvas = canvasOf('myCanvas');
  if (!canvas) throw new Error('The page has no canvas for the map');
  const view = new MindMapView({
    settings,
    canvas,
    tourCanvas: canvasOf('myCanvasQT'),
    canvas3D: canvasOf('myCanvas3D'),
    topicElements: settings.isInWebView ? null : document.getElementById('myHtml'),
    ui: {
      resized() {
        if (!machine().isGuided) ui.closeAllPanelsColorpickers(false);
        ui.onBackendEvent('onResize', null);
      },
      freeArea,
    },
  });
  const frames = new FrameLoop({
    frames: pageFrames,
    clock: pageClock,
    draw() {
      view.draw();
      tellOfChanges();
    },
    report: (error) => errors.report(error),
    watcher: settings,
  });
  let toldUndoState: UndoState | undefined;
  /** Something has changed that an open panel may show, or its place, without a step of this user. */
  let isPanelOutdated = false;
  const tellOfChanges = () => {
    const undoState = activeMap()?.stack.undoState;
    if (!undoState) return;
    const isNewStep = undoState !== toldUndoState;
    const needsRefresh = isPanelOutdated;
    toldUndoState = undoState;
    isPanelOutdated = false;
    if (isNewStep) ui.onBackendEvent('onChangedHistory', undoState);
    else if (needsRefresh) ui.onBackendEvent('doRefresh', null);
  };
  const bringPictures = async () => {
    const { laterPictures } = await import('../model/properties/library/laterPictures.ts');
    isPanelOutdated = true;
    view.redraw();
    return laterPictures();
  };
  const pictures = new PictureStore({
    settings,
    askHost: (address, type) => host.send('getResourceBySendingBack', address, type),
    debug: (message) => host.send('debugWrite', message),
    needsRender: () => view.redraw(),
  });

  const ports: MapPorts = {
    settings,
    surroundings: {
      clock: pageClock,
      iOS: settings.iOS,
      enrichmentIsOn: () => settings.spiderOn || settings.vivoOn,
    },
    frames,
    measurer: new TextMeasurer(),
    ui: eventsToUi({ settings, host, ui, activeMap }),
    pictures,
    library: new GlobalLibrary(libraries, settings, bringPictures),
    styles: new GlobalStyleLibrary(libraries.ovglobal_StyleLibrary ?? {}, settings, libraries.themePictures),
    activeMapKey: () => identity.mapKey,
    user: () => identity.user,
    partsFor(map) {
      map.journal.onChange((changes) => {
        if (changes.cause === 'sync') isPanelOutdated = true;
        const words = slideWords(changes, map) || noteWords(changes);
        if (words) ui.onBackendEvent('onStepNews', words);
      });
      const viewport = view.viewportOf(map);
      map.pictureListeners.add(() => {
        viewport.followPicture();
        // Its topic may have grown.
        isPanelOutdated = true;
      });
      // `onChangeLast` calls after all `onChange` listeners, when the topics already have their new sizes.
      map.journal.onChangeLast((changes) => {
        if (changes.cause !== 'sync' || machine().isIdle) viewport.keepInSight(changes);
      });
      return { stack: createHistory(map, (text) => alert(text)), viewport };
    },
  };
  return { view, pictures, ports };
}
