/** What a page leaves to those that come after it in the same window. People may let pages keep nothing. */

export function recall<T>(name: string): T | undefined {
  try {
    return JSON.parse(sessionStorage.getItem(name) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Answers whether it is kept; nothing forgets what was there. */
export function remember(name: string, what: unknown): boolean {
  try {
    sessionStorage.setItem(name, JSON.stringify(what ?? null));
    return true;
  } catch {
    return false;
  }
}
