/**
 * Lists that are one value, as a text. Several people may change one at the same time, so a change of a list is what it adds and
 * takes out, whatever else the list holds by then.
 */
import { listOfParts, partsOf } from '../model/records/links.ts';

export interface ListForm {
  read(text: string): string[];
  write(entries: readonly string[]): string;
}

export const LINKS: ListForm = { read: partsOf, write: listOfParts };

/** Identifiers of items. */
export const IDS: ListForm = {
  read: (text) => text.split(',').filter(Boolean),
  write: (entries) => entries.join(','),
};

/** The entries that stand in one of the lists alone. */
export function differing({ read }: ListForm, one: string, other: string): Set<string> {
  const [first, second] = [read(one), read(other)];
  const isAlone = (entry: string) => !first.includes(entry) || !second.includes(entry);
  return new Set([...first, ...second].filter(isAlone));
}

/** The list, but these entries are there, or not, as in the other one. */
export function takeOver(form: ListForm, list: string, other: string, entries: ReadonlySet<string>): string {
  const [here, there] = [form.read(list), form.read(other)];
  const staying = here.filter((entry) => !entries.has(entry) || there.includes(entry));
  const added = there.filter((entry) => entries.has(entry) && !here.includes(entry));
  const isSame = staying.length === here.length && added.length === 0;
  return isSame ? list : form.write([...staying, ...added]);
}

/** What a step that has made one list of another makes of this one. */
export const changedLike = (form: ListForm, list: string, before: string, after: string): string =>
  list === before ? after : takeOver(form, list, after, differing(form, before, after));
