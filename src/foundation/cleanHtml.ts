import purify from 'dompurify';

/** What could run, ask for data or cover the page; texts inside other unknown elements stay. */
const FORBIDDEN = ['style', 'form', 'input', 'button', 'select', 'textarea', 'dialog', 'audio', 'video'];

let isSetUp = false;

/** Links of a note open beside the page, and get no handle on it. */
function setUp(): void {
  if (isSetUp) return;
  isSetUp = true;
  purify.addHook('afterSanitizeAttributes', (node) => {
    if (!node.hasAttribute('href')) return;
    node.setAttribute('target', '_blank');
    node.setAttribute('rel', 'noopener noreferrer');
  });
}

/**
 * Formatted text from outside, such as a note, without anything that can act: the one gate for HTML that enters a page.
 * Needs a browser's document.
 */
export function cleanHtml(html: string): string {
  setUp();
  // With `target` left in its place, what has been cleaned stays the same when it is cleaned again.
  return purify.sanitize(html, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: FORBIDDEN,
    ADD_ATTR: ['target'],
  });
}
