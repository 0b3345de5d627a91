import { BEGIN, frameOfPage } from '../foundation/wholeWindow.ts';
import { boot } from './boot.ts';

// A page that comes up over another one waits until that has closed the map. For all others, both this script and the page's own
// one, which follows it, have run when the document is ready.
if (frameOfPage()) {
  window.addEventListener(BEGIN, boot, { once: true });
  // Only the window itself knows of the keyboard of the screen, and of being zoomed.
  Object.assign(window, { visualViewport: window.parent.visualViewport });
} else document.addEventListener('DOMContentLoaded', boot);
