/** The drawing, the map in three dimensions, and what the page passes on to a native host. */
import { completeAddress } from '../../model/live/pictures/addresses.ts';
import type { Editor } from '../editor.ts';
import { orvella } from '../hostPage.ts';
import type { EntryPointFunctions } from './bind.ts';
import { callByName } from './namedCalls.ts';

/** Shows a picture from the host on the library button that waits for it. Returns false when there is no such button. */
function fillButton(key: string, data: string): boolean {
  const button = orvella().frontend?.libFlags?.buttonsResolveMap[key];
  if (button) button.src = data;
  return button !== undefined;
}

export const hostFunctions = ({
  controller,
  interaction,
  host,
  pictures,
  ports: { frames },
  space,
  view,
}: Editor) =>
  ({
    function: (name, value) => callByName(controller.activeMap, () => interaction.machine, name, value),
    externalDoSaveAndGoBack: () => host.send('doSaveAndGoBack'),
    externalDoDiscardAndGoBack: () => host.send('doDiscardAndGoBack'),
    externalGetResourceBySendingBack: (key = '', type = '') =>
      host.send('getResourceBySendingBack', key, type),
    externResourceIsReady(key = '', type = '', data = '') {
      if (type.startsWith('lib')) return fillButton(key, data);
      return (type === 'image' || type === 'icon') && pictures.resourceIsReady(key, data);
    },
    doCloseKeyboard: () => host.send('doCloseKeyboard'),
    doShowNativeNotes: (notes = '') => host.send('doShowNativeNotes', notes),
    /** Kept for hosts that call it; it has never done anything. */
    change2DorISO() {},
    render() {
      frames.animation.end();
      view.redraw();
    },
    skipShadows(isOn) {
      frames.skipShadow = isOn;
    },
    presentation3DEnter: (_map, steering) => void interaction.machine.go('LoadingState3D', steering ?? ''),
    presentation3DLeave: () => interaction.machine.goIdle(),
    presentation3DCapture: (map) => space.record(map),
    presentation3DPlay: (map) => space.play(map),
    presentation3DStop: () => space.stop(),
    presentation3DClear: (map) => space.clear(map),
    checkUrl: (url) => (url ? host.checkUrl(completeAddress(url)) : 1),
  }) satisfies Partial<EntryPointFunctions>;
