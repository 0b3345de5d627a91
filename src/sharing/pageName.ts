/** Each page has a name of its own, which begins with that of its person: somebody may have several pages open. */
export const newPageOf = (person: string): string => `${person} ${Math.random().toString(36).slice(2, 10)}`;

export const personOn = (page: string): string => page.split(' ', 1).join();
