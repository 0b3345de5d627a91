/**
 * Lists that are stored as one text. Several people may change a list at the same time, so a change is applied by what it adds
 * and removes, whatever else the list holds by then.
 */
import { PropertyId } from '../properties/edits.ts';
import { joinLinkParts, linkParts } from './links.ts';

export interface ListForm {
  read(text: string): string[];
  write(entries: readonly string[]): string;
}

/** The properties that are lists, by number. A note is none: its lines are merged by `mergeNotes`. */
export const LIST_PROPERTIES: Readonly<Record<number, ListForm>> = {
  [PropertyId.property_Change_Topic_link]: { read: linkParts, write: joinLinkParts },
};

/** Identifiers of items. */
export const ID_LIST: ListForm = {
  read: (text) => text.split(',').filter(Boolean),
  write: (entries) => entries.join(','),
};

/** The entries that only one of the two lists has. */
export function differing({ read }: ListForm, one: string, other: string): Set<string> {
  const [first, second] = [read(one), read(other)];
  const isAlone = (entry: string) => !first.includes(entry) || !second.includes(entry);
  return new Set([...first, ...second].filter(isAlone));
}

/** The list, with these `entries` added or removed so that they are as in the other list. */
export function withEntriesOf(
  form: ListForm,
  list: string,
  other: string,
  entries: ReadonlySet<string>,
): string {
  const [here, there] = [form.read(list), form.read(other)];
  const staying = here.filter((entry) => !entries.has(entry) || there.includes(entry));
  const added = there.filter((entry) => entries.has(entry) && !here.includes(entry));
  const isSame = staying.length === here.length && added.length === 0;
  return isSame ? list : form.write([...staying, ...added]);
}

/** Applies to a list what has changed between two others, `before` and `after`. */
export const applyListChange = (form: ListForm, list: string, before: string, after: string): string =>
  list === before ? after : withEntriesOf(form, list, after, differing(form, before, after));
