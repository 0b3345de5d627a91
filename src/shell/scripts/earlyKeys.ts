/** Keeps what is typed before the page has its other scripts, for `ui/overlays/sendEarlyKeys.ts`. */
const keptKeys = globalThis as { earlyKeys?: KeyboardEvent[] };
keptKeys.earlyKeys ??= [];

for (const type of ['keydown', 'keyup'] as const) {
  window.addEventListener(
    type,
    (event) => {
      if (!document.getElementById('beginning')) return;
      keptKeys.earlyKeys?.push(event);
      // Tab would move the focus out of the page.
      if (event.key === 'Tab') event.preventDefault();
    },
    true,
  );
}
