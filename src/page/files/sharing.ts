/** A link to the map, for whoever should see it. */
import { backend } from '../backend.ts';
import { show } from '../dom.ts';
import { showLink } from '../overlays/shareDialog.ts';
import type { Page } from '../page.ts';

/** Exported pages that were shared know their link. */
const ownLink = (): string =>
  (globalThis as { tessaly_global_social_htmlUrl?: string }).tessaly_global_social_htmlUrl ?? '';

export function share(_page: Page): void {
  if (ownLink()) showLink(ownLink(), true);
  else backend.socialization();
}

/** A shared page offers its link, and shows it at once to whoever has just made it. */
export function showOwnLink(): void {
  if (!ownLink()) return;
  show('social_share', true);
  if (new URLSearchParams(location.search).get('openSocialDialog') !== '1') return;
  // The map opens first, and takes the keyboard.
  setTimeout(() => showLink(ownLink(), true));
}
