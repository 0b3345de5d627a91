/** Keeps what is typed before the page has its other scripts, for `page/overlays/earlyKeys.ts`. */
const earlyKeys: KeyboardEvent[] = [];
Object.assign(globalThis, { earlyKeys });

for (const type of ['keydown', 'keyup'] as const) {
  window.addEventListener(
    type,
    (event) => {
      if (!document.getElementById('beginning')) return;
      earlyKeys.push(event);
      // The browser would take the keyboard out of the page.
      if (event.key === 'Tab') event.preventDefault();
    },
    true,
  );
}
