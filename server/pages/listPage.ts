import type { NoticeKind } from '../calls/listCalls.ts';
import type { MapSummary } from '../store/maps.ts';
import type { Template } from '../store/templates.ts';
import { escapeHtml, htmlPage } from './htmlPage.ts';
import { LOGO } from './logo.ts';

/**
 * Returns a function that says when a map was changed. The script of the page gets its text, to say it in the time zone of the
 * user, so it uses nothing from outside.
 */
export function timesOfChanges(): (changed: Date, now: Date) => string {
  const time = new Intl.DateTimeFormat('en', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
  const day = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'long' });
  const dayOfYear = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'long', year: 'numeric' });
  return (changed, now) => {
    const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate());
    const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
    if (changed >= midnight) return `Today, ${time.format(changed)}`;
    if (changed >= yesterday) return `Yesterday, ${time.format(changed)}`;
    return (changed.getFullYear() === now.getFullYear() ? day : dayOfYear).format(changed);
  };
}

const whenChanged = timesOfChanges();

export interface ListedMap extends MapSummary {
  /** For a map that is not saved: when the picture of its present state was drawn, in milliseconds since 1970; 0 without one. */
  drawn?: number;
}

/** The message above the maps. */
export interface ListNotice {
  news: NoticeKind;
  key: string;
  name: string;
  /** Whoever has its link still sees a copy. */
  isPublished?: boolean;
}

const NOTICE_TEXTS: Readonly<Record<NoticeKind, (name: string) => string>> = {
  deleted: (name) => `${name} is deleted.`,
  ended: (name) => `${name} is deleted, and nobody sees its shared copy any more.`,
  left: (name) => `${name} was deleted while you worked on it. This browser still has your work.`,
  new: () => 'A new map has not reached the service yet. This browser still has it.',
  open: (name) => `${name} is open somewhere. Close it there before you delete it.`,
  unwritten: (name) => `${name} stays as it is: the disk is full, or can only be read.`,
  damaged: (name) => `${name} is damaged: it can neither be opened nor renamed.`,
};

const nameOf = (name: string) => escapeHtml(name || 'A map without a name');

const field = (key: string) => `<input type="hidden" name="map" value="${key}">`;

const fileLink = (key: string, text: string) => `<a href="/UserSpace/File/${key}" download>${text}</a>`;

const formWith = (action: string, key: string, button: string) =>
  `<form method="post" action="/UserSpace/${action}">${field(key)}${button}</form>`;

function newsBar({ news, key, name, isPublished }: ListNotice): string {
  const undo = (text: string) => formWith('Restore', key, `<button autofocus>${text}</button>`);
  const ways: Partial<Record<NoticeKind, string>> = {
    deleted:
      undo('Undo') + (isPublished ? formWith('EndCopies', key, '<button>End the copy, too</button>') : ''),
    // This doesn't bring the published copy back.
    ended: undo('Bring the map back'),
    damaged: fileLink(key, 'Download its file'),
    left: `<a href="/UserSpace/Open/${key}">Bring it back</a>`,
    new: `<a href="/Editor/Create/?map=${key}">Go on with it</a>`,
  };
  const copy = news === 'deleted' && isPublished ? ' Whoever has its link still sees the shared copy.' : '';
  const text = NOTICE_TEXTS[news](`<b>${nameOf(name)}</b>`) + copy;
  return `<div id="news" role="status"><p>${text}</p>${ways[news] ?? ''}</div>`;
}

const WAYS = 'Rename or delete';

const menuOf = ({ key, name, isDamaged, fault }: MapSummary): string => `<details class="more" open>
<summary aria-label="${WAYS} ${nameOf(name)}" title="${WAYS}"></summary>
<div class="menu">${isDamaged || fault ? '' : renameForm(key, name)}
<form method="post" action="/UserSpace/Delete">${field(key)}<button class="row">Delete</button></form></div></details>`;

const renameForm = (
  key: string,
  name: string,
): string => `<form class="field" method="post" action="/UserSpace/Rename">${field(key)}
<input name="name" aria-label="Name of the map" value="${escapeHtml(name)}" maxlength="200" autocomplete="off" required>
<button>Rename</button></form>`;

/**
 * The script copies it into a card whose menu is opened, since thousands of menus would slow the page down. Without the script,
 * a link loads the page again with the menu of one card.
 */
const MENU = `<template id="menu">${menuOf({ key: '', name: '', changed: new Date(0), hasThumbnail: false, isDamaged: false })}</template>`;

function mapCard(map: ListedMap, { now, chosen }: ListParts): string {
  const { key, name, changed, hasThumbnail, drawn, isDamaged, fault } = map;
  const title = nameOf(name);
  const version = [changed.getTime(), drawn].join('-');
  const picture =
    hasThumbnail || drawn ? `<img src="/UserSpace/Thumbnail/${key}?${version}" alt="" loading="lazy">` : '';
  const time = `<p><time datetime="${changed.toISOString()}">${whenChanged(changed, now)}</time></p>`;
  const problem = isDamaged ? `Its file is damaged. ${fileLink(key, 'Download it')}` : fault;
  // A damaged map has a link, too, since some of it may be left.
  const link = fault ? title : `<a href="/UserSpace/Open/${key}">${title}</a>`;
  const text = `<h2 title="${title}">${link}</h2>${problem ? `<p>${problem}</p>` : time}`;
  const menu =
    key === chosen
      ? menuOf(map)
      : `<a class="more" role="button" href="?menu=${key}#${key}" aria-label="${WAYS} ${title}" title="${WAYS}"></a>`;
  return `<li id="${key}"${isDamaged ? ' class="damaged"' : ''}><div class="picture">${picture}</div><div class="foot"><div class="text">
${text}</div>${menu}</div></li>`;
}

/** Cards in one list. Whether one or five stand side by side, they fill the last row. */
export const MAPS_PER_LIST = 60;

/** All lists but the first are in `noscript`, from where the script shows them step by step: thousands of cards take long. */
function cardLists(parts: ListParts): string {
  const { maps, chosen } = parts;
  const lists = Array.from({ length: Math.ceil(maps.length / MAPS_PER_LIST) }, (_, list) => {
    const first = list * MAPS_PER_LIST;
    const listed = maps.slice(first, first + MAPS_PER_LIST);
    const isOpen = listed.some(({ key }) => key === chosen);
    const cards = listed.map((map) => mapCard(map, parts)).join('\n');
    return `<ul aria-label="Your maps${first ? ` from ${first + 1}` : ''}"${isOpen ? ' class="open"' : ''}>\n${cards}\n</ul>`;
  });
  return lists.map((list, index) => (index ? `<noscript>${list}</noscript>` : list)).join('\n');
}

/** Up to this number of maps, people find theirs at a glance and need no search field. */
const FEW = 12;

/** The script shows the field, and filters the maps while people type. */
const FINDER = `<div id="finder" hidden><input type="search" aria-label="Find a map" placeholder="Find a map" autocomplete="off"><p role="status"></p></div>`;

interface ListParts {
  maps: readonly ListedMap[];
  templates: readonly Template[];
  /** The name that others see. */
  person: string;
  notice?: ListNotice | undefined;
  /** The key of the map whose menu is open. */
  chosen?: string | undefined;
  now: Date;
}

/** The page of stored maps, and of the name that others see. It works without a script. */
export function listPage(parts: ListParts): string {
  const { maps, templates, person, notice } = parts;
  const none = `<div class="none">${LOGO}<h2>No maps yet</h2><p>Give your first one a name, and begin.</p></div>`;
  // The script shows it until this browser has made a map, if the browser can store that the tour was chosen.
  const tour = '<button id="tour" hidden>A guided tour</button>';
  const starts = templates
    .map(({ id, title }) => `<button name="template" value="${id}">${escapeHtml(title)}</button>`)
    .join('');
  return htmlPage(`
<script src="/UserSpace/Script" defer></script>
<header>
<h1>${LOGO}Tessaly</h1>
<details class="person">
<summary title="Change your name">You are <b>${escapeHtml(person)}</b></summary>
<form class="menu field" method="post" action="/UserSpace/Name">
<input name="name" aria-label="Your name, as others see it" value="${escapeHtml(person)}" maxlength="40" autocomplete="nickname" required>
<button>Change</button>
</form>
</details>
</header>
<main>
<form class="new" action="/UserSpace/New">
<div class="field">
<input name="title" aria-label="Name of the new map" placeholder="Name of the new map" maxlength="200" autocomplete="off"${maps.length || notice ? '' : ' autofocus'}>
<button>New map</button>
</div>
${starts && `<p class="starts">or begin with ${tour}${starts}</p>`}
</form>
${notice ? newsBar(notice) : ''}
${maps.length > FEW ? FINDER : ''}
${cardLists(parts) || none}
${MENU}
</main>`);
}
