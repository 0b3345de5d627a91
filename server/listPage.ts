/*
 * Builds the page of maps as one HTML text: the user's name, the form for a new map, a message if
 * there is one, and a card for each map. `listPage` joins the parts, and `ownPage` puts them into
 * a whole page. The maps, the templates and the current time are all passed in, so nothing is read
 * from disk here. Names are escaped on their way into the markup, but keys go in as they are, so
 * they must be text that needs no escaping.
 */
import type { News } from './listCalls.ts';
import { escapeHtml, ownPage, SIGN } from './ownPage.ts';
import type { MapSummary } from './store/maps.ts';
import type { Template } from './store/templates.ts';

/**
 * `h23` counts the hours from 00 to 23, so midnight is 00:00. These formats use the time zone of
 * the machine that runs the service, as do the days in `whenChanged`.
 */
const time = new Intl.DateTimeFormat('en', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
const day = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'long' });
const dayOfYear = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'long', year: 'numeric' });

export function whenChanged(changed: Date, now: Date): string {
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  // Day 0 becomes the last day of the month before, so this works on the first of a month.
  // Counting back 24 hours would miss midnight when the clocks change.
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  // The latest day is tested first, and a time later than `now` counts as today. On 2 January, a
  // change made on 1 January is from yesterday, while one from 30 December is shown with its year.
  if (changed >= midnight) return `Today, ${time.format(changed)}`;
  if (changed >= yesterday) return `Yesterday, ${time.format(changed)}`;
  return (changed.getFullYear() === now.getFullYear() ? day : dayOfYear).format(changed);
}

export interface ListedMap extends MapSummary {
  /** Somebody has worked on it since it was saved. Its picture does not show that. */
  isUnsaved?: boolean;
}

/** The message and the way back, above the maps. */
export interface Told {
  news: News;
  key: string;
  /**
   * As the user wrote it, not escaped; it may be empty.
   */
  name: string;
}

/**
 * These get the name as finished HTML, already escaped and in bold, and must not escape it again.
 */
const NEWS: Readonly<Record<News, (name: string) => string>> = {
  deleted: (name) => `${name} is deleted.`,
  left: (name) => `${name} was deleted while you worked on it. This browser still has your work.`,
  open: (name) => `${name} is open somewhere. Close it there before you delete it.`,
  unwritten: (name) => `${name} stays as it is: the disk is full, or can only be read.`,
  damaged: (name) => `${name} is damaged: it can neither be opened nor renamed.`,
};

/**
 * The result stands in attributes as well as in text, so the escaping has to cover quotes. An
 * empty name gets words, or its link would have nothing to click.
 */
const nameOf = (name: string) => escapeHtml(name || 'A map without a name');

const field = (key: string) => `<input type="hidden" name="map" value="${key}">`;

const fileLink = (key: string, text: string) => `<a href="/UserSpace/File/${key}" download>${text}</a>`;

/**
 * Only three kinds of news offer a way on; the others show just their text. The script of the list
 * knows a deletion by the `autofocus` of its button, and then leaves the address alone, so that
 * Undo is still there after a reload.
 */
function newsBar({ news, key, name }: Told): string {
  const ways: Partial<Record<News, string>> = {
    deleted: `<form method="post" action="/UserSpace/Restore">${field(key)}<button autofocus>Undo</button></form>`,
    damaged: fileLink(key, 'Download its file'),
    left: `<a href="/UserSpace/Open/${key}">Bring it back</a>`,
  };
  const text = NEWS[news](`<b>${nameOf(name)}</b>`);
  return `<div id="news" role="status"><p>${text}</p>${ways[news] ?? ''}</div>`;
}

const DOTS =
  '<svg viewBox="0 0 24 24" aria-hidden="true"><circle cx="12" cy="5" r="1.7"/><circle cx="12" cy="12" r="1.7"/><circle cx="12" cy="19" r="1.7"/></svg>';

function menuOf({ key, name, isDamaged, fault }: MapSummary): string {
  const title = nameOf(name);
  // The field holds the name itself rather than `title`, so a map without a name starts with an
  // empty field.
  const rename = `<form class="field" method="post" action="/UserSpace/Rename">${field(key)}
<input name="name" aria-label="Name of the map" value="${escapeHtml(name)}" maxlength="200" autocomplete="off" required>
<button>Rename</button></form>`;
  // Deleting is offered for every map, but renaming only for those without damage or fault.
  return `<details class="more"><summary aria-label="Rename or delete ${title}" title="Rename or delete">${DOTS}</summary>
<div class="menu">${isDamaged || fault ? '' : rename}
<form method="post" action="/UserSpace/Delete">${field(key)}<button class="row">Delete</button></form></div></details>`;
}

function mapCard(map: ListedMap, now: Date): string {
  const { key, name, changed, hasThumbnail, isDamaged, isUnsaved, fault } = map;
  const title = nameOf(name);
  // The time of the last change is part of the address, so the browser fetches a new picture once
  // the map has changed.
  const picture = hasThumbnail
    ? `<img src="/UserSpace/Thumbnail/${key}?${changed.getTime()}" alt="" loading="lazy">`
    : SIGN;
  // Inside this function, `time` hides the format of the same name, which `whenChanged` still
  // uses.
  const time = `<p><time datetime="${changed.toISOString()}">${whenChanged(changed, now)}</time>${isUnsaved ? ', not saved' : ''}</p>`;
  // Damage goes before any other fault. Either one takes the place of the time, and the title is
  // then no link.
  const problem = isDamaged ? `Its file is damaged. ${fileLink(key, 'Download it')}` : fault;
  const text = problem
    ? `<h2 title="${title}">${title}</h2><p>${problem}</p>`
    : `<h2 title="${title}"><a href="/UserSpace/Open/${key}">${title}</a></h2>${time}`;
  // The script of the list searches this text for `<li `, `id="` and `<h2 title="`, so a change of
  // their spelling has to be made there too.
  return `<li id="${key}"${isDamaged ? ' class="damaged"' : ''}><div class="picture">${picture}</div><div class="foot"><div class="text">
${text}</div>${menuOf(map)}</div></li>`;
}

export interface ListParts {
  maps: readonly ListedMap[];
  templates: readonly Template[];
  /** The name that others see. */
  person: string;
  told?: Told | undefined;
  now: Date;
}

/** The page of stored maps, and of the name that others see. It works without a script. */
export function listPage({ maps, templates, person, told, now }: ListParts): string {
  const cards = maps.map((map) => mapCard(map, now)).join('\n');
  const none = `<div class="none">${SIGN}<h2>No maps yet</h2><p>Give your first one a name, and begin.</p></div>`;
  // The script shows it to those who have made no map yet, where the browser can remember that it was asked for.
  const tour = '<button id="tour" hidden>A guided tour</button>';
  // Without templates this is empty, and then the whole line is left out below, along with the
  // button for the tour.
  const starts = templates
    .map(({ id, title }) => `<button name="template" value="${id}">${escapeHtml(title)}</button>`)
    .join('');
  // The field for a new map takes the focus only when there are neither maps nor a message, so it
  // does not compete with the Undo button.
  return ownPage(`
<script src="/UserSpace/Script" defer></script>
<header>
<h1>${SIGN}Tessaly</h1>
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
<input name="title" aria-label="Name of the new map" placeholder="Name of the new map" maxlength="200" autocomplete="off"${maps.length || told ? '' : ' autofocus'}>
<button>New map</button>
</div>
${starts && `<p class="starts">or begin with ${tour}${starts}</p>`}
</form>
${told ? newsBar(told) : ''}
${maps.length ? `<ul aria-label="Your maps">\n${cards}\n</ul>` : none}
</main>`);
}
