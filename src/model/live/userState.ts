import type { Guid } from '../../foundation/guid.ts';
import type { Topic } from './items/topic.ts';
import type { LastPlace } from './lastPlace.ts';

/** What this page remembers of its user's work on the map, besides the selection. It is neither stored nor shared. */
export class UserState {
  /** Kept by `selection.ts`, for the keyboard. */
  lastPlace: LastPlace | undefined;
  /** The topic that the user has just deselected by clicking it again. What is typed at once is still meant for it. */
  justDeselected: Topic | null = null;
  /** When that was, on the page's clock. */
  deselectedAt = 0;
  /**
   * This page has taken the place of another while the user may have been typing, and an Enter or Tab may have been lost:
   * letters begin the next topic instead of replacing the selected text.
   */
  mayHaveLostKeys = false;
  /** Others have folded these topics while this user was working below them. They stay unfolded here until the user leaves. */
  readonly unfoldedHere = new Set<Topic>();
  /** Topics that others have added since the selection last changed. */
  readonly addedByOthers = new Set<Topic>();
  /** What was selected before others deleted some of it. Empty once the selection has changed by anything else. */
  selectedBefore: readonly Guid[] = [];
  /** Set during a drag that is not recorded yet. Any other edit calls it first, so that the drag is recorded before it. */
  commitDrag: (() => void) | undefined;
}
