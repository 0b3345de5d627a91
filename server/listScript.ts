import { DATABASE } from '../src/shell/maps/sharing/disk.ts';
import { LISTED } from './listPage.ts';

/** Runs on the page of maps, which works without it too. Its text is sent as it stands, so it uses nothing from outside. */
function enliven(listed: number, database: typeof DATABASE): void {
  /** All lists but the first have come as text: thousands of cards at once would hold up the page. */
  const folded = new Map<Element, string>();
  const fold = (text: string): Element => {
    const list = document.createElement('ul');
    folded.set(list, text);
    return list;
  };
  const texts = [document.querySelector('ul')?.outerHTML ?? ''];
  for (const list of document.querySelectorAll('noscript')) {
    const text = list.textContent ?? '';
    texts.push(text);
    list.replaceWith(fold(text));
  }
  const isFoldedIn = (key: string) => (list: Element) => folded.get(list)?.includes(`id="${key}"`);
  const isInSight = (list: Element) => {
    const { top, bottom } = list.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  };
  const unfold = (list: Element) => {
    list.outerHTML = folded.get(list) ?? '';
    folded.delete(list);
  };
  let next: ReturnType<typeof setTimeout> | undefined;
  /** A few at a time, so that nobody waits, and first what is in sight. */
  const unfoldSoon = () => {
    const end = performance.now() + 15;
    [...folded.keys()].filter(isInSight).forEach(unfold);
    for (const list of folded.keys()) if (performance.now() < end) unfold(list);
    clearTimeout(next);
    if (folded.size > 0) next = setTimeout(unfoldSoon);
  };
  const [finder, told] = document.querySelectorAll('#finder > *');
  /** With the names as people read them. */
  const readCards = () => {
    const cards = texts.join('').match(/<li .*?<\/li>/gs) ?? [];
    const names = document.createElement('textarea');
    names.innerHTML = cards.map((card) => /<h2 title="([^"]*)/.exec(card)?.[1]).join('\n');
    const read = names.value.toLowerCase().split('\n');
    return cards.map((card, place) => ({ card, name: read[place] ?? '' }));
  };
  let cards: ReturnType<typeof readCards> | undefined;
  /** Nobody waits for the cards that are still text. */
  const find = () => {
    if (!(finder instanceof HTMLInputElement) || !told) return;
    const part = finder.value.trim().toLowerCase();
    cards ??= readCards();
    const found = cards.filter(({ name }) => name.includes(part)).map(({ card }) => card);
    told.textContent = part && (found.length === 1 ? '1 map' : `${found.length || 'No'} maps`);
    for (const list of document.querySelectorAll('ul')) list.remove();
    folded.clear();
    while (found.length > 0) {
      const text = found.splice(0, listed).join('');
      finder.closest('main')?.append(fold(`<ul aria-label="Your maps">${text}</ul>`));
    }
    unfoldSoon();
  };
  finder?.parentElement?.removeAttribute('hidden');
  let pause: ReturnType<typeof setTimeout> | undefined;
  finder?.addEventListener('input', () => {
    // Who types fast looks for the whole word.
    clearTimeout(pause);
    pause = setTimeout(find, 50);
  });
  const openMenus = () => document.querySelectorAll<HTMLDetailsElement>('details[open]');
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
  /** Puts the menu of a card in the place of the link that would load the page with it. */
  const openMenu = (link: Element) => {
    const card = link.closest('li');
    const template = document.querySelector<HTMLTemplateElement>('#menu');
    const menu = template?.content.querySelector('details')?.cloneNode(true);
    if (!card || !(menu instanceof HTMLDetailsElement)) return;
    for (const field of menu.querySelectorAll<HTMLInputElement>('[name=map]')) field.value = card.id;
    const name = menu.querySelector<HTMLInputElement>('[name=name]');
    const title = card.matches('.damaged') ? '' : card.querySelector('h2 a')?.textContent;
    if (name && title) name.value = title;
    else name?.form?.remove();
    const summary = menu.querySelector('summary');
    summary?.setAttribute('aria-label', link.getAttribute('aria-label') ?? '');
    link.replaceWith(menu);
    summary?.focus();
  };
  const placeOf = ({ target }: Event) => (target as Element).closest('summary, a.more');
  /** The second press of a double click would close what the first has opened, and take the focus from its field. */
  const ignoreSecond = (press: MouseEvent) => {
    if (press.detail > 1 && placeOf(press)) press.preventDefault();
  };
  document.addEventListener('mousedown', ignoreSecond);
  const openFor = (event: Event) => {
    const link = placeOf(event);
    if (!link?.matches('a')) return;
    event.preventDefault();
    openMenu(link);
  };
  document.addEventListener('click', (press) => {
    ignoreSecond(press);
    openFor(press);
  });
  const onToggle = ({ target }: Event) => {
    const menu = target as HTMLDetailsElement;
    const list = menu.closest('ul');
    list?.classList.toggle('open', list.querySelector('[open]') !== null);
    if (!menu.open) return;
    menu.querySelector('.menu')?.scrollIntoView({ block: 'nearest' });
    // One's name is all that there is to change.
    const name = menu.matches('.person') ? menu.querySelector('input') : null;
    name?.focus();
    name?.select();
  };
  document.addEventListener('toggle', onToggle, true);
  // A press elsewhere closes a menu, and so does Escape.
  document.addEventListener('pointerdown', ({ target }) => {
    for (const menu of openMenus()) if (!menu.contains(target as Node)) menu.open = false;
  });
  document.addEventListener('keydown', (event) => {
    const { key, keyCode } = event;
    // Browsers press only real buttons by it.
    if (key === ' ') openFor(event);
    // An input method has taken keys of this number: Escape cancels its word.
    if (key === 'Escape' && keyCode !== 229) openMenus().forEach(close);
  });
  document.addEventListener('focusin', ({ target }) => {
    for (const menu of openMenus()) if (!menu.contains(target as Node)) menu.open = false;
  });
  /** The map that the news are about, as long as the address says so. */
  const newsOf = location.search.split('=')[1] ?? '';
  // The browser may show the page as it was when one left it.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
    // Whoever has just renamed a map, brought it back or could not delete it goes on there. Before, the browser takes the
    // focus away again.
    const map = document.getElementById(location.hash.slice(1) || newsOf);
    setTimeout(() => map?.querySelector('a')?.focus({ preventScroll: true }));
  });
  const tour = document.getElementById('tour');
  try {
    if (tour) offerTour(tour);
  } catch {
    // This browser keeps nothing, so the editor could not know that the tour was asked for.
  }
  const answerTo = <T>(asked: IDBRequest<T>) =>
    new Promise<T>((resolve, reject) => {
      asked.onsuccess = () => resolve(asked.result);
      asked.onerror = () => reject(asked.error);
    });
  /** What the editor keeps in the browser's database. */
  const namesOnDisk = async () => {
    const asked = indexedDB.open(database.name);
    // Where there is none yet, this makes the very one that the editor needs.
    asked.onupgradeneeded = () => asked.result.createObjectStore(database.store);
    const disk = await answerTo(asked);
    const names = await answerTo(disk.transaction(database.store).objectStore(database.store).getAllKeys());
    disk.close();
    return names.map(String);
  };
  /** A closing page leaves its last work in `localStorage`. */
  const keptNames = async () => [...Object.keys(localStorage), ...(await namesOnDisk().catch(() => []))];
  /** What the page was opened for; it doesn't stay in the address. */
  const { search } = location;
  /** Nothing else leads to a new map that the editor could not store. */
  const tellOfNew = (names: readonly string[]) => {
    const name = names.find((name) => name.startsWith('new '));
    if (name && !search) location.replace(`?${name.replace(' ', '=')}`);
  };
  /** What the editor could not send waits in the browser, and the map may have been deleted meanwhile. */
  const tellOfWork = (names: readonly string[]) => {
    const told = localStorage.getItem('tessaly-told') ?? '';
    const keys = names.map((name) => /^unsent (\S+) /.exec(name)?.[1] ?? '');
    const isListed = (key: string) =>
      document.getElementById(key) !== null || [...folded.keys()].some(isFoldedIn(key));
    const isNews = (key: string) => key && !isListed(key) && !told.includes(key);
    // Whoever has just deleted a map here knows of it.
    const key = keys.find((key) => isNews(key) && (!search || search.includes(key)));
    if (!key) return;
    localStorage.setItem('tessaly-told', `${told} ${key}`);
    if (!search) location.replace(`?left=${key}`);
  };
  const tellOfKept = (names: readonly string[]) => {
    tellOfNew(names);
    tellOfWork(names);
  };
  // Some browsers keep nothing.
  keptNames().then(tellOfKept, () => {});
  const list = [...folded.keys()].find(isFoldedIn(location.hash.slice(1)));
  if (location.hash && list) {
    unfold(list);
    // The browser looked for the map before it was there.
    location.replace(location.hash);
  }
  unfoldSoon();
  // News are told once, but a deletion can still be taken back after a reload.
  if (location.search && !document.querySelector('#news [autofocus]'))
    history.replaceState(null, '', location.pathname + location.hash);
}

export const LIST_SCRIPT = `(${enliven.toString()})(${LISTED}, ${JSON.stringify(DATABASE)});`;
