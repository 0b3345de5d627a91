/** Lets the user's hands go on where they were when the open map is opened anew under them. */
import { isForReading, type Settings } from '../../foundation/settings.ts';
import type { Machina } from '../../interaction/machine/machina.ts';
import { isRelationship, isTopic, type MapItem } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { selectThese } from '../../model/live/selection.ts';
import { openWhereOneWorks } from '../../model/live/visibility.ts';
import type { PageHooks } from '../../page/hooks.ts';
import type { MindMapView } from '../../view2d/mapView.ts';

export interface Handover {
  /** The text of an item is being typed. */
  readonly isTyping: boolean;
  /** It has changed, and the map does not know that yet. */
  readonly hasTyped: boolean;
  /**
   * Nothing is dragged or presented. Texts of items can be taken over at any moment; what is written in a panel waits,
   * unless it is urgent.
   */
  isFree(isUrgent: boolean): boolean;
  /** Ends what is being typed, with its text on the map. The result goes on with it on the map that is open then. */
  putDown(): () => void;
}

interface HandoverParts {
  readonly settings: Settings;
  readonly view: MindMapView;
  readonly frontEnd: Pick<PageHooks, 'closeAllPanelsColorpickers'>;
  hands(): { readonly machina: Pick<Machina, 'isIt' | 'seenText' | 'go'> };
}

/** The controls that have opened a panel, and perhaps a list beside it. */
const OPENERS = '[aria-haspopup=dialog][aria-expanded=true]';

/** The items of the same identifiers; those that have gone are left out. */
const sameItems = (map: PMapDocument, items: readonly { guID: MapItem['guID'] }[]): MapItem[] =>
  items.map(({ guID }) => map.getMapItemByUID(guID)).filter((item) => item !== null);

export function createHandover({ settings, view, frontEnd, hands }: HandoverParts): Handover {
  // Native hosts have text boxes of their own.
  const isTyping = () => !settings.isInWebView && hands().machina.isIt('UserInputMenuState');
  /** The text with which somebody has begun to type. */
  const seenText = () => {
    const item = view.p?.lastSelected;
    return item ? hands().machina.seenText(item) : undefined;
  };
  const hasTyped = () => {
    const box = document.activeElement;
    return isTyping() && box instanceof HTMLTextAreaElement && box.value !== seenText();
  };
  return {
    get isTyping() {
      return isTyping();
    },
    get hasTyped() {
      return hasTyped();
    },
    isFree(isUrgent) {
      const { machina } = hands();
      const isWriting = isUrgent && machina.isIt('BlockedState');
      const isResting = isWriting || machina.isIt('IdleState') || machina.isIt('MultiSelectionState');
      return isTyping() || ((isResting || isForReading(settings)) && !settings.actionDown);
    },
    putDown() {
      const before = view.p;
      if (!before) return () => {};
      const wasTyping = isTyping();
      const openers = document.querySelectorAll<HTMLElement>(OPENERS);
      const box = document.activeElement;
      const caret = box instanceof HTMLTextAreaElement ? [box.selectionStart, box.selectionEnd] : [0, 0];
      const goOnFrom = hasTyped() ? seenText() : undefined;
      const matrix = view.viewportOf(before).getCurrentMatrix();
      const selected = before.selectedItems.filter((item) => item !== before);
      // The text box and the note hand in what was written as they close.
      frontEnd.closeAllPanelsColorpickers(true);
      return () => {
        const { p: map } = view;
        if (!map) return;
        view.viewportOf(map).setMatrix(matrix);
        const items = sameItems(map, selected);
        // Also when that is nothing, or letters would go to the topic that is selected as a map opens.
        selectThese(map, items);
        openWhereOneWorks(map);
        for (const opener of openers) opener.click();
        const last = items.at(-1);
        if (!wasTyping || !(isTopic(last) || isRelationship(last))) return;
        hands().machina.go('UserInputMenuState', last, 'atEnd', undefined, undefined, goOnFrom);
        if (box instanceof HTMLTextAreaElement) box.setSelectionRange(caret[0] ?? 0, caret[1] ?? 0);
      };
    },
  };
}
