import { BEGIN_MESSAGE, followOuterWindow, frameOfPage } from '../foundation/browser/outerWindow.ts';
import { boot } from './boot.ts';

// After an update, the new page loads in a frame over the old one, and starts when that has closed the map. Any other page starts
// on DOMContentLoaded, since the page's own script runs after this one.
if (frameOfPage()) {
  window.addEventListener(BEGIN_MESSAGE, boot, { once: true });
  followOuterWindow();
} else document.addEventListener('DOMContentLoaded', boot);
