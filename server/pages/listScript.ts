import { DATABASE } from '../../src/shell/maps/sharing/disk.ts';
import { MAPS_PER_LIST, timesOfChanges } from './listPage.ts';

/** Runs on the page of maps, which works without it too. Its text is sent as it stands, so it uses nothing from outside. */
function addListBehaviour(
  listed: number,
  database: typeof DATABASE,
  whenChanged: ReturnType<typeof timesOfChanges>,
): void {
  /** Lists that are not shown yet, with their HTML. Thousands of cards at once would slow the page down. */
  const folded = new Map<Element, string>();
  const fold = (text: string): Element => {
    const list = document.createElement('ul');
    folded.set(list, text);
    return list;
  };
  const now = new Date();
  const whenInZone = (changed: string) => whenChanged(new Date(changed), now);
  // The service only knows its own time zone.
  for (const time of document.querySelectorAll('time')) time.textContent = whenInZone(time.dateTime);
  const texts = [document.querySelector('ul')?.outerHTML ?? ''];
  for (const list of document.querySelectorAll('noscript')) {
    const text = (list.textContent ?? '').replace(
      /(<time datetime="(.*?)">)[^<]*/g,
      (_, start, changed) => start + whenInZone(changed),
    );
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
  /** Shows the lists in view, then others for a few milliseconds at a time, so that the page still reacts. */
  const unfoldSoon = () => {
    const end = performance.now() + 15;
    [...folded.keys()].filter(isInSight).forEach(unfold);
    for (const list of folded.keys()) if (performance.now() < end) unfold(list);
    clearTimeout(next);
    if (folded.size > 0) next = setTimeout(unfoldSoon);
  };
  const [finder, status] = document.querySelectorAll('#finder > *');
  /** The HTML of each card, and the map's name. The text area decodes what is escaped in the names. */
  const readCards = () => {
    const cards = texts.join('').match(/<li .*?<\/li>/gs) ?? [];
    const names = document.createElement('textarea');
    names.innerHTML = cards.map((card) => /<h2 title="([^"]*)/.exec(card)?.[1]).join('\n');
    const read = names.value.toLowerCase().split('\n');
    return cards.map((card, index) => ({ card, name: read[index] ?? '' }));
  };
  let cards: ReturnType<typeof readCards> | undefined;
  /** Filters the maps by name. It searches the HTML, so cards that are not shown yet are found, too. */
  const find = () => {
    if (!(finder instanceof HTMLInputElement) || !status) return;
    const part = finder.value.trim().toLowerCase();
    cards ??= readCards();
    const found = cards.filter(({ name }) => name.includes(part)).map(({ card }) => card);
    status.textContent = part && (found.length === 1 ? '1 map' : `${found.length || 'No'} maps`);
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
    // Waits for a pause in the typing.
    clearTimeout(pause);
    pause = setTimeout(find, 50);
  });
  const openMenus = () => document.querySelectorAll<HTMLDetailsElement>('details[open]');
  const close = (menu: HTMLDetailsElement) => {
    const hadFocus = menu.contains(document.activeElement);
    menu.open = false;
    if (hadFocus) menu.querySelector('summary')?.focus();
  };
  /** Shows the button until this browser has made a map. The editor starts the tour in the new map when it finds both entries. */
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
  const menuButtonOf = ({ target }: Event) => (target as Element).closest('summary, a.more');
  /** The second press of a double click would close what the first has opened, and take the focus from its field. */
  const ignoreSecond = (press: MouseEvent) => {
    if (press.detail > 1 && menuButtonOf(press)) press.preventDefault();
  };
  document.addEventListener('mousedown', ignoreSecond);
  const openFor = (event: Event) => {
    const link = menuButtonOf(event);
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
    // The name is the only setting here.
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
    // For the space key, browsers only send a click to real buttons, and this is a link.
    if (key === ' ') openFor(event);
    // Key code 229 means that an input method has taken the key: Escape cancels its word.
    if (key === 'Escape' && keyCode !== 229) openMenus().forEach(close);
  });
  document.addEventListener('focusin', ({ target }) => {
    for (const menu of openMenus()) if (!menu.contains(target as Node)) menu.open = false;
  });
  /** The id of the map that the page's message is about, if its address has one. */
  const newsOf = location.search.split('=')[1] ?? '';
  // The browser may show the page as it was when the user left it.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
    // A map that was just renamed, brought back or could not be deleted gets the focus. Not at once, since the browser moves the
    // focus after this event.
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
  /** The names of all that the editor keeps in the browser's database. */
  const namesOnDisk = async () => {
    const asked = indexedDB.open(database.name);
    // If there is no database yet, this creates it as the editor would.
    asked.onupgradeneeded = () => asked.result.createObjectStore(database.store);
    const disk = await answerTo(asked);
    const names = await answerTo(disk.transaction(database.store).objectStore(database.store).getAllKeys());
    disk.close();
    return names.map(String);
  };
  /** A closing page leaves its last work in `localStorage`. */
  const keptNames = async () => [...Object.keys(localStorage), ...(await namesOnDisk().catch(() => []))];
  /** The message that the page was opened with. It is removed from the address below. */
  const { search } = location;
  /** Tells of a new map that the editor could not store on the service: no other link leads to it. */
  const tellOfNew = (names: readonly string[]) => {
    const name = names.find((name) => name.startsWith('new '));
    if (name && !search) location.replace(`?${name.replace(' ', '=')}`);
  };
  /** Tells of changes that the editor could not send, and has kept in the browser, if their map was deleted meanwhile. */
  const tellOfWork = (names: readonly string[]) => {
    const told = localStorage.getItem('tessaly-told') ?? '';
    const keys = names.map((name) => /^unsent (\S+) /.exec(name)?.[1] ?? '');
    const isListed = (key: string) =>
      document.getElementById(key) !== null || [...folded.keys()].some(isFoldedIn(key));
    const isNews = (key: string) => key && !isListed(key) && !told.includes(key);
    // If the page already shows a message about the map, as after its deletion, this only notes that the user knows.
    const key = keys.find((key) => isNews(key) && (!search || search.includes(key)));
    if (!key) return;
    localStorage.setItem('tessaly-told', `${told} ${key}`);
    if (!search) location.replace(`?left=${key}`);
  };
  const tellOfKept = (names: readonly string[]) => {
    tellOfNew(names);
    tellOfWork(names);
  };
  // Some browsers don't store anything.
  keptNames().then(tellOfKept, () => {});
  const list = [...folded.keys()].find(isFoldedIn(location.hash.slice(1)));
  if (location.hash && list) {
    unfold(list);
    // The browser looked for the map before it was there.
    location.replace(location.hash);
  }
  unfoldSoon();
  // Without it in the address, a reload doesn't show the message again. One that offers to undo a deletion stays.
  if (location.search && !document.querySelector('#news [autofocus]'))
    history.replaceState(null, '', location.pathname + location.hash);
}

export const LIST_SCRIPT = `(${addListBehaviour.toString()})(${MAPS_PER_LIST}, ${JSON.stringify(DATABASE)}, (${timesOfChanges.toString()})());`;
