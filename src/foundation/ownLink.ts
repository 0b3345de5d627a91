/** The address under which this page is shared; empty where it is no copy of a shared map. Its template puts it there. */
export const ownLink = (): string =>
  (globalThis as { tessaly_global_social_htmlUrl?: string }).tessaly_global_social_htmlUrl ?? '';
