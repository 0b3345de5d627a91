/** Entry script of exported pages: starts the editor and opens the map that the page contains. */
import { ownLink } from '../foundation/browser/ownLink.ts';
import { boot } from './boot.ts';
import { ui } from './ui.ts';

const { controller, hostMaps, view } = boot();
try {
  hostMaps.clientLoadFileToLoad();
} catch (error) {
  console.error(error);
  ui.showConstraintWarning({ message: ['The map in this page cannot be read.'] });
}
ui.onProgressFinishing('preparing', false);
// Some browsers draw the map before they have read the pictures of its menus.
void Promise.allSettled([...document.images].map((picture) => picture.decode())).then(() => view.redraw());

window.addEventListener('beforeunload', (event) => {
  if (ownLink() ? controller.hasMoreThanFolds : controller.hasChanges) event.preventDefault();
});
