/** The address under which this page is shared; empty where it is no copy of a shared map. Its template puts it there. */
export function ownLink(): string {
  const { tessaly_global_social_htmlUrl: link = '' } = globalThis as {
    tessaly_global_social_htmlUrl?: string;
  };
  // A host that has made the page from the template may not have filled the place.
  return link.startsWith('!~') ? '' : link;
}
