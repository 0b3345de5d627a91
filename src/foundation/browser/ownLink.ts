/** The address of this page if it shows a shared map, else empty. The template of such pages sets the variable. */
export function ownLink(): string {
  const { tessaly_global_social_htmlUrl: link = '' } = globalThis as {
    tessaly_global_social_htmlUrl?: string;
  };
  // A host that has made the page from the template may not have replaced the placeholder.
  return link.startsWith('!~') ? '' : link;
}
