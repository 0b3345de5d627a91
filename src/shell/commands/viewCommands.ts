/** The view of the map, its style and drawing, the state of the interaction, and presentations. */
import { degToRad } from '../../foundation/geometry/numbers.ts';
import { changeMapStyle } from '../../model/live/formats/mapStyle.ts';
import { clearViews, recordView } from '../../model/live/items/presentations.ts';
import type { Editor } from '../editor.ts';
import type { Commands } from './commandTypes.ts';

export const viewCommands = ({ hands, ports: { frames }, space, view }: Editor) =>
  ({
    viewCenter: (map) => view.viewportOf(map).resetMatrix(),
    viewReset(map) {
      const viewport = view.viewportOf(map);
      if (hands().keys.shift) viewport.resetMatrix();
      else viewport.fitWholeMap();
    },
    viewResetSkewRotate: (map) => view.viewportOf(map).resetMatrixSkewRotate(),
    viewRotate(map, degrees) {
      if (degrees) view.viewportOf(map).rotateMap(degToRad(degrees));
    },
    /** In thousandths. */
    viewSkewX(map, value) {
      if (value) view.viewportOf(map).skewMapX(value / 1000);
    },
    viewZoom(_map, steps) {
      if (steps) hands().viewCommands.zoomAtMiddle(steps);
    },
    changeMapStyle,
    render() {
      frames.animation.end();
      view.redraw();
    },
    skipShadows(isOn) {
      frames.skipShadow = isOn;
    },

    enterMultiSimpleSelectState: () => void hands().machine.go('TouchSelectionState'),
    enterBlockedState: () => hands().machine.block(),
    leaveBlockedState: () => hands().machine.unblock(),
    machinaQuit: () => void hands().machine.quit(),

    globalPresentationEnter: () => hands().viewCommands.globalPresentationEnter(),
    globalPresentationLeave: () => hands().viewCommands.globalPresentationLeave(),
    presentationEnter: () => hands().viewCommands.presentationEnter(),
    presentationLeave: () => hands().viewCommands.presentationLeave(),
    presentationPlay: () => void hands().viewCommands.playMatrices(),
    presentationStop: () => hands().viewCommands.stopMatrices(),
    presentationCapture: recordView,
    presentationClear: clearViews,
    focusLensEnter(map) {
      hands().viewCommands.focusLensEnter();
      hands().viewCommands.bringIntoSight(map.lastSelectedTopic);
    },
    focusLensLeave: () => hands().viewCommands.focusLensLeave(),
    creationEnter: () => void hands().viewCommands.creationEnter(),
    creationLeave: () => hands().viewCommands.creationLeave(),

    presentation3DEnter: (_, steering) => void hands().machine.go('LoadingState3D', steering ?? ''),
    presentation3DLeave: () => hands().machine.goIdle(),
    presentation3DCapture: (map) => space.record(map),
    presentation3DPlay: (map) => space.play(map),
    presentation3DStop: () => space.stop(),
    presentation3DClear: (map) => space.clear(map),
  }) satisfies Partial<Commands>;
