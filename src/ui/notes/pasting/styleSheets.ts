/** Spreadsheets describe their cells in a style sheet. Copies its rules to the elements, before their own styles. */
export function applyStyleSheets(source: Document): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync([...source.querySelectorAll('style')].map((style) => style.textContent).join('\n'));
  // From the end, so that later rules come after earlier ones.
  for (const rule of [...sheet.cssRules].reverse()) {
    if (!(rule instanceof CSSStyleRule)) continue;
    for (const element of source.querySelectorAll(rule.selectorText)) {
      // As text: what browsers don't know, such as the level of a list, stays.
      const own = element.getAttribute('style') ?? '';
      element.setAttribute('style', `${rule.style.cssText};${own}`);
    }
  }
}
