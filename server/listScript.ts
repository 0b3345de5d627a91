/** Runs on the page of maps, which works without it too. Its text is sent as it stands, so it uses nothing from outside. */
function enliven(): void {
  const menus = [...document.querySelectorAll('details')];
  const close = (menu: HTMLDetailsElement) => {
    const hadFocus = menu.contains(document.activeElement);
    menu.open = false;
    if (hadFocus) menu.querySelector('summary')?.focus();
  };
  /** For everybody before their first map, whatever others have made. The editor begins it in the new map when it finds both notes. */
  const offerTour = (button: HTMLElement) => {
    localStorage.setItem('tessaly-Create', 'quicktour');
    button.hidden = localStorage.getItem('tessaly-made') !== null && document.querySelector('li') !== null;
    button.closest('form')?.addEventListener('submit', () => localStorage.setItem('tessaly-made', 'true'));
    button.addEventListener('click', () => localStorage.setItem('tessaly-QuickTour-state', 'start'));
  };
  /** The second press of a double click would close what the first has opened, and take the focus from its field. */
  const ignoreSecond = (press: MouseEvent) => {
    if (press.detail > 1) press.preventDefault();
  };
  for (const menu of menus) {
    const summary = menu.querySelector('summary');
    summary?.addEventListener('mousedown', ignoreSecond);
    summary?.addEventListener('click', ignoreSecond);
    menu.addEventListener('toggle', () => {
      if (!menu.open) return;
      menu.querySelector('.menu')?.scrollIntoView({ block: 'nearest' });
      // One's name is all that there is to change.
      const name = menu.matches('.person') ? menu.querySelector('input') : null;
      name?.focus();
      name?.select();
    });
  }
  // A press elsewhere closes a menu, and so does Escape.
  document.addEventListener('pointerdown', ({ target }) => {
    for (const menu of menus) if (menu.open && !menu.contains(target as Node)) menu.open = false;
  });
  document.addEventListener('keydown', ({ key, keyCode }) => {
    // An input method has taken keys of this number: Escape cancels its word.
    if (key === 'Escape' && keyCode !== 229) for (const menu of menus) if (menu.open) close(menu);
  });
  document.addEventListener('focusin', ({ target }) => {
    for (const menu of menus) if (menu.open && !menu.contains(target as Node)) menu.open = false;
  });
  // The browser may show the page as it was when one left it.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
  const tour = document.getElementById('tour');
  try {
    if (tour) offerTour(tour);
  } catch {
    // This browser keeps nothing, so the editor could not know that the tour was asked for.
  }
  /** What the editor could not send waits in the browser, and the map may have been deleted meanwhile. */
  const tellOfWork = () => {
    const told = localStorage.getItem('tessaly-told') ?? '';
    const keys = Object.keys(localStorage).map((name) => /^unsent (\S+) /.exec(name)?.[1] ?? '');
    const isNews = (key: string) => key && !document.getElementById(key) && !told.includes(key);
    // Whoever has just deleted a map here knows of it.
    const key = keys.find((key) => isNews(key) && (!location.search || location.search.includes(key)));
    if (!key) return;
    localStorage.setItem('tessaly-told', `${told} ${key}`);
    if (!location.search) location.replace(`?left=${key}`);
  };
  try {
    tellOfWork();
  } catch {
    // This browser keeps nothing.
  }
  // News are told once.
  if (location.search) history.replaceState(null, '', location.pathname + location.hash);
}

export const LIST_SCRIPT = `(${enliven.toString()})();`;
