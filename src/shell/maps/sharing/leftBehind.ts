/** What a page could not send is kept in the browser, until the line is back or the map is opened there again. */

/** Several pages of the browser may have the same map open. */
const startOf = (mapKey: string) => `unsent ${mapKey} `;

export function leaveBehind(mapKey: string, page: string, unsent: ReadonlyMap<string, string>): void {
  try {
    const name = startOf(mapKey) + page;
    if (unsent.size > 0) localStorage.setItem(name, JSON.stringify([...unsent]));
    else localStorage.removeItem(name);
  } catch {
    // In a full or forbidden store, the page itself still has everything.
  }
}

function readValues(text: string | null): (readonly [string, string])[] {
  const entries: unknown = JSON.parse(text ?? '[]');
  if (!Array.isArray(entries)) return [];
  return entries.map((entry) => [String(entry?.[0]), String(entry?.[1])]);
}

/** Answers what pages that are gone have left, only once. */
export function takeLeftBehind(mapKey: string): ReadonlyMap<string, string> {
  try {
    const names = Object.keys(localStorage).filter((name) => name.startsWith(startOf(mapKey)));
    const texts = names.map((name) => localStorage.getItem(name));
    for (const name of names) localStorage.removeItem(name);
    return new Map(texts.flatMap(readValues));
  } catch {
    return new Map();
  }
}
