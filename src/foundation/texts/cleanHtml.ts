import purify from 'dompurify';

/** What could run, ask for data or cover the page; texts inside other unknown elements stay. */
const FORBIDDEN = ['style', 'form', 'input', 'button', 'select', 'textarea', 'dialog', 'audio', 'video'];

let isSetUp = false;

/** Links in notes open in a new tab, which gets no access to this page. */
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
 * Removes from formatted text, such as a note, everything that could run or act. All HTML from outside must go through this
 * before it enters a page. Needs a browser's document.
 */
export function cleanHtml(html: string): string {
  setUp();
  // `target` must stay, so that cleaning a text again does not change it.
  return purify.sanitize(html, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: FORBIDDEN,
    ADD_ATTR: ['target'],
  });
}
