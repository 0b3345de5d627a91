import { personOn } from '../../../sharing/pageName.ts';
import type { Collaborator } from './people.ts';

const letters = new Intl.Collator(undefined, { numeric: true });

/**
 * The names that everybody sees, by person and in alphabetical order. Of two people called Curlew, everybody sees the same one as
 * "Curlew 2". A person with two windows counts once.
 */
export function namesOf(people: readonly Pick<Collaborator, 'page' | 'name'>[]): ReadonlyMap<string, string> {
  const names = new Map<string, string>();
  const taken = new Set<string>();
  for (const { page, name } of [...people].sort((a, b) => (a.page < b.page ? -1 : 1))) {
    const person = personOn(page);
    if (names.has(person)) continue;
    let called = name;
    for (let number = 2; taken.has(called); number++) called = `${name} ${number}`;
    taken.add(called);
    names.set(person, called);
  }
  return new Map([...names].sort(([, a], [, b]) => letters.compare(a, b)));
}
