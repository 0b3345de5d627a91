/** What the page passes on to a native host, and what the host answers. */
import { completeAddress } from '../../model/live/pictures/addresses.ts';
import type { Editor } from '../editor.ts';
import { orvella } from '../hostPage.ts';
import type { Commands } from './commandTypes.ts';
import { answerQuery } from './queries.ts';

/** Shows a picture from the host on the library button that waits for it. Returns false when there is no such button. */
function fillButton(key: string, data: string): boolean {
  const button = orvella().frontend?.libFlags?.buttonsResolveMap[key];
  if (button) button.src = data;
  return button !== undefined;
}

export const hostCommands = ({ controller, hands, host, pictures, settings, view }: Editor) => {
  const guide = () => ({ ...hands(), settings, ratio: view.ratio });
  return {
    function: (name, value) => answerQuery(controller.activeMap, guide, name, value),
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
    checkUrl: (url) => (url ? host.checkUrl(completeAddress(url)) : 1),
  } satisfies Partial<Commands>;
};
