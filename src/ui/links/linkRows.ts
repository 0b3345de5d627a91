/** Turns the stored list of a topic's links into the rows of the links panel, and back. */
import {
  isAddress,
  isForOtherProgram,
  joinLinks,
  splitLinks,
  TYPED_PATH,
  withoutEscapes,
} from '../../model/records/links.ts';

export interface LinkRow {
  /** As people read and edit it: a web address without its scheme. */
  readonly text: string;
  readonly isSecure: boolean;
  /** Not shown, but kept. */
  readonly description: string;
}

export const EMPTY_ROW: LinkRow = { text: '', isSecure: false, description: '' };

const WEB = /^http(s?):\/\//i;
/** Addresses that need no web scheme: links to a server for files, a map, one of its topics, a file or a person. */
const COMPLETE = /^(ftp:\/\/|webmap:|topic:|file:|mailto:)/i;
/** A mail address. */
export const PERSON = /^[^\s/:@?#]+@[^\s/:@?#]+\.[^\s/:@?#]+$/;
/** An address with a scheme, a mail address, or the name of a server. */
const ADDRESS = /^([a-z]+:\S+|\S+@\S+|[^\s/]+\.[^\s/.]{2,}(\/\S*)?)$/i;
/** Addresses that a browser can do something with. */
const OPENS = /^(https?:\/\/|ftp:\/\/|mailto:)/i;

/** Returns the row with another address. */
export function withAddress(row: LinkRow, address: string): LinkRow {
  // In one line, as a text field shows it: the panel takes a text that differs from the field's for a typed one.
  const text = address
    .replaceAll('\t', ' ')
    .replace(/[\r\n]+/g, '')
    .trim();
  const scheme = WEB.exec(text);
  if (!scheme) return { ...row, text };
  return { ...row, text: text.slice(scheme[0].length), isSecure: scheme[1] !== '' };
}

/** The whole address. The added scheme also makes an address harmless that would run a script. */
function addressOf({ text, isSecure }: LinkRow): string {
  if (PERSON.test(text)) return `mailto:${text}`;
  return COMPLETE.test(text) || isForOtherProgram(text) ? text : `${isSecure ? 'https' : 'http'}://${text}`;
}

/**
 * What separates lines of addresses, and the cells of a table. A run of blanks is read from its first one only: from each of
 * thousands, it would take seconds.
 */
const BETWEEN_LINES = /(?:[,;]|(?<!\s))\s*[\r\n\t]\s*/;

/** How the path of a file begins. */
const PATH_START = `(?:["']?file:|${TYPED_PATH})`;
const PATH = new RegExp(`^${PATH_START}`, 'i');

/**
 * What separates addresses in a line. They may contain commas themselves, so one without a space counts only before another address.
 * A path such as /media/a.jpg doesn't count: it may be a part of the address.
 */
const BETWEEN = new RegExp(String.raw`[,;]?\s+|[,;](?=(?!/)${PATH_START}|https?://|[^\s,;/:@?#]+@)`, 'i');

/** How another address begins behind a path: hardly any name of a file goes on like this after a space or comma. */
const NEXT_ADDRESS = String.raw`${PATH_START}|[a-z]{2,}://|(?:mailto|tel|topic|webmap):[^\s,;]|[^\s,;/\\:@]+@[^\s,;/\\]+(?:[\s,;]|$)`;
/** Servers, such as a.example, look like names of files. So they count only after the ending of one, such as ".txt". */
const SERVER_BEHIND_FILE = String.raw`(?<=\.[a-z][a-z\d]{1,3}["']?)(?:[,;\s]\s*(?=www\.)|[,;]\s+(?=[^\s,;/\\:@]+\.[a-z]{2,}(?:[\s,;/:]|$)))`;
/** What separates a path from the next address in its line: paths may contain spaces and commas. */
const BEHIND_PATH = new RegExp(
  String.raw`(?:[,;]\s*|(?<!\s)\s+)(?=${NEXT_ADDRESS})|${SERVER_BEHIND_FILE}`,
  'i',
);

/** Before each item of a copied list. */
const LIST_MARK = /^[ \t]*([-*–•]|\d{1,3}[.)])[ \t]+/gm;

/** Mail programs copy people with their names: Ada <ada@example.org>. */
const NAMED_PERSON = /<[^\s<>@]+@[^\s<>@]+>/;
const PEOPLE = /[^\s<>"',;:]+@[^\s<>"',;:]+/g;

/** Only paths may contain spaces, so what ends an address depends on how it begins. */
function splitLine(line: string): string[] {
  const parts: string[] = [];
  for (let rest = line; ; ) {
    const end = (PATH.test(rest) ? BEHIND_PATH : BETWEEN).exec(rest);
    if (!end) return [...parts, rest];
    parts.push(rest.slice(0, end.index));
    rest = rest.slice(end.index + end[0].length);
  }
}

/** Splits a text into the addresses that were copied or typed together. Any other text is returned whole. */
export function splitAddresses(text: string): string[] {
  if (NAMED_PERSON.test(text)) return [...new Set(text.match(PEOPLE))];
  const lines = text.replace(LIST_MARK, '').trim().replace(/[,;]$/, '').split(BETWEEN_LINES);
  const parts = lines.flatMap(splitLine);
  return parts.every((part) => PATH.test(part) || ADDRESS.test(part)) ? parts : [text];
}

/** Where the row leads, if a browser can open it. */
export function openableAddress(row: LinkRow): string | undefined {
  const address = addressOf(row);
  const isKnown = OPENS.test(address) || isForOtherProgram(address);
  return row.text && isKnown && isAddress(address) ? withoutEscapes(address) : undefined;
}

export function readRows(list: string): LinkRow[] {
  const links = splitLinks(list).filter(({ address }) => address.trim());
  return links.map(({ address, description }) => withAddress({ ...EMPTY_ROW, description }, address));
}

export function writeRows(rows: readonly LinkRow[]): string {
  return joinLinks(rows.map((row) => ({ address: addressOf(row), description: row.description.trim() })));
}

export const isSameLink = (one: LinkRow, other: LinkRow): boolean =>
  one.text === other.text || addressOf(one) === addressOf(other);

/** Rows for those of the addresses that are not there yet, once each. */
export function newRows(addresses: readonly string[], links: readonly LinkRow[]): LinkRow[] {
  const rows = addresses.map((address) => withAddress(EMPTY_ROW, address));
  return rows.filter((row, at) => ![...links, ...rows.slice(0, at)].some((other) => isSameLink(row, other)));
}
