/** Keeps values for the next pages in the same window, unless the user has blocked `sessionStorage`. */

export function recall<T>(name: string): T | undefined {
  try {
    return JSON.parse(sessionStorage.getItem(name) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Returns whether the value was stored. Without a value, the old one is forgotten. */
export function remember(name: string, what: unknown): boolean {
  try {
    sessionStorage.setItem(name, JSON.stringify(what ?? null));
    return true;
  } catch {
    return false;
  }
}
