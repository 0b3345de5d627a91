/*
 * Picks the words for the canvas button under the pointer and keeps them with their place for
 * whoever draws them. `update` asks `labelFor`, which reads the map's menus and settings, and
 * hands the answer to `#show`; `hide` goes the same way with an empty label. `changed` tells the
 * owner to read the fields again.
 */
import type { MapPoint, SurfacePoint } from '../foundation/geometry/point.ts';
import { PageMode } from '../foundation/pageMode.ts';
import { later } from '../foundation/timers.ts';
import type { MindMap } from '../model/live/map.ts';
import { LookupMenuAction, ReaderMenuAction } from '../model/properties/viewEnums.ts';
import { labelOfReParentMenu } from './menus/reParentMenu.ts';
import { hitTestTieMenu } from './menus/tieMenu.ts';

const READER_LABELS: Record<ReaderMenuAction, string> = {
  [ReaderMenuAction.none]: '',
  [ReaderMenuAction.Tessaly]: 'Open',
  [ReaderMenuAction.zoomPlus]: 'Zoom In',
  [ReaderMenuAction.zoomMinus]: 'Zoom Out',
  [ReaderMenuAction.center]: 'Center Map',
  [ReaderMenuAction.fit]: 'Fit Map',
  [ReaderMenuAction.presentCreation]: 'Play Creation',
};

/** The words beside the pointer that tell what a button on the canvas does. */
export class ToolTip {
  label = '';
  position: SurfacePoint | null = null;
  /** While set, nothing is shown. */
  block = false;

  constructor(private readonly changed = () => {}) {}

  /** Follows the pointer over the buttons that have words, and hides elsewhere. */
  update(position: SurfacePoint, map: MindMap, onMap: MapPoint): void {
    this.#show(labelFor(map, onMap), position);
  }

  hide(): void {
    this.#show('', null);
  }

  /**
   * An empty label leaves no position, so a null `position` means hidden. `changed` runs with each
   * update while words are shown and once when they vanish, but not while the pointer moves where
   * there are none.
   */
  #show(label: string, position: SurfacePoint | null): void {
    const wasShown = this.position !== null;
    this.label = label;
    this.position = (label && position?.getCopy()) || null;
    if (wasShown || this.position) this.changed();
  }

  /**
   * `update` goes on storing label and position meanwhile, so the `changed` at the end lets the
   * owner show what applies by then.
   */
  blockedForTime(milliseconds: number): void {
    this.block = true;
    later(milliseconds, () => {
      this.block = false;
      this.changed();
    });
  }
}

/**
 * The order decides when several apply: an open re-parent menu answers alone, and a lookup action
 * goes before a reader action.
 */
function labelFor(map: MindMap, place: MapPoint): string {
  const { overlays, ports } = map;
  if (overlays.reParentMenu) return labelOfReParentMenu(map, place);
  if (hitTestTieMenu(map, place)) return 'Take it off its parent';
  const { lookupMenuAction, readerMenuAction } = overlays;
  if (lookupMenuAction === LookupMenuAction.exploreMinimal) return 'Explore';
  if (lookupMenuAction) return 'Look Up';
  const { pageMode, gettingStartedUrl } = ports.settings;
  if (readerMenuAction !== ReaderMenuAction.Tessaly) return READER_LABELS[readerMenuAction];
  if (pageMode === PageMode.readOnly) return 'back to UserSpace';
  // The address may be relative to this page.
  return `Open ${new URL(gettingStartedUrl, document.baseURI).host}`;
}
