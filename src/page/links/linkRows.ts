/** What the panel shows of a topic's links, and how its rows become the topic's list again. */
import { isAddress, isForOtherProgram, joinLinks, splitLinks } from '../../model/records/links.ts';

export interface LinkRow {
  /** As people read and edit it: a web address without its scheme. */
  readonly text: string;
  readonly isSecure: boolean;
  /** Not shown, but kept. */
  readonly description: string;
}

export const EMPTY_ROW: LinkRow = { text: '', isSecure: false, description: '' };

const WEB = /^http(s?):\/\//i;
/** Other addresses, and links to a map, to one of its topics, to a file or to a person. */
const COMPLETE = /^(ftp:\/\/|webmap:|topic:|file:|mailto:)/i;
/** Where letters go to. */
export const PERSON = /^[^\s/:@?#]+@[^\s/:@?#]+\.[^\s/:@?#]+$/;
/** Something with a scheme, a person, or the name of a server. */
const ADDRESS = /^([a-z]+:\S+|\S+@\S+|[^\s/]+\.[^\s/.]{2,}(\/\S*)?)$/i;
/** Addresses that a browser can do something with. */
const OPENS = /^(https?:\/\/|ftp:\/\/|mailto:)/i;

/** Takes an address over into a row, which keeps all else. */
export function withAddress(row: LinkRow, address: string): LinkRow {
  // A field shows one line: another text in it counts as typed.
  const text = address
    .replaceAll('\t', ' ')
    .replace(/[\r\n]+/g, '')
    .trim();
  const scheme = WEB.exec(text);
  if (!scheme) return { ...row, text };
  return { ...row, text: text.slice(scheme[0].length), isSecure: scheme[1] !== '' };
}

/** The whole address. The prefix also takes the edge off one that would run a script. */
export function addressOf({ text, isSecure }: LinkRow): string {
  if (PERSON.test(text)) return `mailto:${text}`;
  return COMPLETE.test(text) || isForOtherProgram(text) ? text : `${isSecure ? 'https' : 'http'}://${text}`;
}

/**
 * Between addresses. Commas without a space also stand within them, so a further address has to begin behind; and names of
 * files have spaces.
 */
const BETWEEN = /[,;]\s+|[\r\n]+|(?<!file:\S*)\s+|[,;](?=https?:\/\/|[^\s,;/:@?#]+@)/i;

/** Before each item of a copied list. */
const LIST_MARK = /^[ \t]*([-*–•]|\d{1,3}[.)])[ \t]+/gm;

/** Mail programs copy people with their names: Ada <ada@example.org>. */
const NAMED_PERSON = /<[^\s<>@]+@[^\s<>@]+>/;
const PEOPLE = /[^\s<>"',;:]+@[^\s<>"',;:]+/g;

/** Addresses that were copied or typed together; any other text is one. */
export function severalIn(text: string): string[] {
  if (NAMED_PERSON.test(text)) return [...new Set(text.match(PEOPLE))];
  const parts = text.replace(LIST_MARK, '').trim().replace(/[,;]$/, '').split(BETWEEN);
  return parts.every((part) => ADDRESS.test(part)) ? parts : [text];
}

/** Where the row leads, if a browser can open it. */
export function openingOf(row: LinkRow): string | undefined {
  const address = addressOf(row);
  const isKnown = OPENS.test(address) || isForOtherProgram(address);
  return row.text && isKnown && isAddress(address) ? address : undefined;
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
