/**
 * Runs on the page of maps, which works without it too. The text of these functions is sent as it stands, so they use nothing from
 * outside but what they are given.
 */
import { TOUR_WISH } from '../../src/foundation/browser/tourWish.ts';
import { newMapStorageName, unsentPrefix } from '../../src/shell/maps/sharing/browser.ts';
import { DATABASE } from '../../src/shell/maps/sharing/disk.ts';
import { MAPS_PER_LIST, timesOfChanges } from './listPage.ts';

/** Where the editor keeps work in the browser, how the names of new maps begin there, and a pattern for those of unsent changes. */
const KEPT = { database: DATABASE, newMap: newMapStorageName(''), unsent: `^${unsentPrefix('(\\S+)')}` };

type Lists = ReturnType<typeof foldLists>;

/** Folds all lists but the first, and shows them step by step: thousands of cards at once would slow the page down. */
function foldLists(whenChanged: ReturnType<typeof timesOfChanges>) {
  /** Lists that are not shown yet, with their HTML. */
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
  return {
    /** The HTML of all lists. */
    texts,
    /** Shows these lists in place of all others. */
    replaceAll(lists: readonly string[]) {
      for (const list of document.querySelectorAll('ul')) list.remove();
      folded.clear();
      document.querySelector('main')?.append(...lists.map(fold));
      unfoldSoon();
    },
    /** The list with this map, if it is not shown yet. */
    foldedWith: (key: string) => [...folded.keys()].find((list) => folded.get(list)?.includes(`id="${key}"`)),
    unfold,
    unfoldSoon,
  };
}

/** Filters the maps by name. It searches the HTML, so cards that are not shown yet are found, too. */
function addFinder({ texts, replaceAll }: Lists, mapsPerList: number): void {
  const [finder, status] = document.querySelectorAll('#finder > *');
  if (!(finder instanceof HTMLInputElement) || !status) return;
  /** The HTML of each card, and the map's name. The text area decodes what is escaped in the names. */
  const readCards = () => {
    const cards = texts.join('').match(/<li .*?<\/li>/gs) ?? [];
    const names = document.createElement('textarea');
    names.innerHTML = cards.map((card) => /<h2 title="([^"]*)/.exec(card)?.[1]).join('\n');
    const read = names.value.toLowerCase().split('\n');
    return cards.map((card, index) => ({ card, name: read[index] ?? '' }));
  };
  let cards: ReturnType<typeof readCards> | undefined;
  const find = () => {
    const part = finder.value.trim().toLowerCase();
    cards ??= readCards();
    const found = cards.filter(({ name }) => name.includes(part)).map(({ card }) => card);
    status.textContent = part && (found.length === 1 ? '1 map' : `${found.length || 'No'} maps`);
    const lists: string[] = [];
    while (found.length > 0)
      lists.push(`<ul aria-label="Your maps">${found.splice(0, mapsPerList).join('')}</ul>`);
    replaceAll(lists);
  };
  finder.parentElement?.removeAttribute('hidden');
  let pause: ReturnType<typeof setTimeout> | undefined;
  finder.addEventListener('input', () => {
    // Waits for a pause in the typing.
    clearTimeout(pause);
    pause = setTimeout(find, 50);
  });
}

/** Opens the menu of a card without loading the page again, and closes open menus as people expect it. */
function addMenus(): void {
  const openMenus = () => document.querySelectorAll<HTMLDetailsElement>('details[open]');
  const close = (menu: HTMLDetailsElement) => {
    const hadFocus = menu.contains(document.activeElement);
    menu.open = false;
    if (hadFocus) menu.querySelector('summary')?.focus();
  };
  const closeOthers = ({ target }: Event) => {
    for (const menu of openMenus()) if (!menu.contains(target as Node)) menu.open = false;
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
  let hasMoved = false;
  document.addEventListener('pointermove', () => {
    hasMoved = true;
  });
  /** A double click on "Save" or "Delete" has led to this page, where its second click would open the map under the mouse. */
  const isFromFormerPage = (press: MouseEvent) => {
    const isEarly = press.timeStamp < 700 && (!hasMoved || location.search !== '');
    // The click of a key has no detail.
    return isEarly && press.detail > 0 && (press.target as Element).closest('li') !== null;
  };
  /** The second press of a double click would close what the first has opened, and take the focus from its field. */
  const ignoreSecond = (press: MouseEvent) => {
    if (isFromFormerPage(press) || (press.detail > 1 && menuButtonOf(press))) press.preventDefault();
  };
  const openFor = (event: Event) => {
    const link = menuButtonOf(event);
    if (!link?.matches('a')) return;
    event.preventDefault();
    openMenu(link);
  };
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
  document.addEventListener('mousedown', ignoreSecond);
  document.addEventListener('click', (press) => {
    ignoreSecond(press);
    openFor(press);
  });
  document.addEventListener('toggle', onToggle, true);
  // A press elsewhere closes a menu, and so does Escape.
  document.addEventListener('pointerdown', closeOthers);
  document.addEventListener('focusin', closeOthers);
  document.addEventListener('keydown', (event) => {
    const { key, keyCode } = event;
    // For the space key, browsers only send a click to real buttons, and this is a link.
    if (key === ' ') openFor(event);
    // Key code 229 means that an input method has taken the key: Escape cancels its word.
    if (key === 'Escape' && keyCode !== 229) openMenus().forEach(close);
  });
}

/** Gives the focus to a map that was just renamed, brought back or could not be deleted. */
function focusMap(): void {
  /** The id of the map that the page's message is about, if its address has one. */
  const newsOf = location.search.split('=')[1] ?? '';
  // The browser may show the page as it was when the user left it.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
    const map = document.getElementById(location.hash.slice(1) || newsOf);
    // Not at once, since the browser moves the focus after this event.
    setTimeout(() => map?.querySelector('a')?.focus({ preventScroll: true }));
  });
}

/** Shows the button for the tour until this browser has made a map. */
function offerTour({ create, state }: typeof TOUR_WISH): void {
  const button = document.getElementById('tour');
  if (!button) return;
  try {
    localStorage.setItem(...create);
    button.hidden = localStorage.getItem('tessaly-made') !== null && document.querySelector('li') !== null;
    button.closest('form')?.addEventListener('submit', () => localStorage.setItem('tessaly-made', 'true'));
    button.addEventListener('click', () => localStorage.setItem(...state));
  } catch {
    // This browser keeps nothing, so the editor could not know that the tour was asked for.
  }
}

/** Tells of work that the editor has kept in this browser, and to which no other link leads. */
async function tellOfKeptWork(
  { foldedWith }: Lists,
  { database, newMap, unsent }: typeof KEPT,
): Promise<void> {
  /** The message that the page was opened with. It is removed from the address before the names are read. */
  const { search } = location;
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
  /** Tells of a new map that the editor could not store on the service. */
  const tellOfNew = (names: readonly string[]) => {
    const name = names.find((name) => name.startsWith(newMap));
    if (name && !search) location.replace(`?new=${name.slice(newMap.length)}`);
  };
  /** Tells of changes that the editor could not send, if their map was deleted meanwhile. */
  const tellOfChanges = (names: readonly string[]) => {
    const told = localStorage.getItem('tessaly-told') ?? '';
    const keys = names.map((name) => name.match(unsent)?.[1] ?? '');
    const isListed = (key: string) => document.getElementById(key) !== null || foldedWith(key) !== undefined;
    const isNews = (key: string) => key && !isListed(key) && !told.includes(key);
    // If the page already shows a message about the map, as after its deletion, this only notes that the user knows.
    const key = keys.find((key) => isNews(key) && (!search || search.includes(key)));
    if (!key) return;
    localStorage.setItem('tessaly-told', `${told} ${key}`);
    if (!search) location.replace(`?left=${key}`);
  };
  try {
    // A closing page leaves its last work in `localStorage`.
    const names = [...Object.keys(localStorage), ...(await namesOnDisk().catch(() => []))];
    tellOfNew(names);
    tellOfChanges(names);
  } catch {
    // Some browsers don't store anything.
  }
}

/** Shows the map that the address names, and removes the page's message from the address. */
function followAddress({ foldedWith, unfold }: Lists): void {
  const list = foldedWith(location.hash.slice(1));
  if (location.hash && list) {
    unfold(list);
    // The browser looked for the map before it was there.
    location.replace(location.hash);
  }
  // Without it in the address, a reload doesn't show the message again. One that offers to undo a deletion stays.
  if (location.search && !document.querySelector('#news [autofocus]'))
    history.replaceState(null, '', location.pathname + location.hash);
}

export const LIST_SCRIPT = `(() => {
const lists = (${foldLists})((${timesOfChanges})());
(${addFinder})(lists, ${MAPS_PER_LIST});
(${addMenus})();
(${focusMap})();
(${offerTour})(${JSON.stringify(TOUR_WISH)});
(${tellOfKeptWork})(lists, ${JSON.stringify(KEPT)});
(${followAddress})(lists);
lists.unfoldSoon();
})();`;
