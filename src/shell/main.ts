import { BEGIN, followWindow, frameOfPage } from '../foundation/wholeWindow.ts';
import { boot } from './boot.ts';

// A page that comes up over another one waits until that has closed the map. For all others, both this script and the page's own
// one, which follows it, have run when the document is ready.
if (frameOfPage()) {
  window.addEventListener(BEGIN, boot, { once: true });
  followWindow();
} else document.addEventListener('DOMContentLoaded', boot);
