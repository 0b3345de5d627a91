/** Lets the user go on when the open map is reloaded: restores the view, the selection, open panels and text input. */
import { Matrix } from '../../foundation/geometry/matrix.ts';
import type { Guid } from '../../foundation/guid.ts';
import { isForReading, type Settings } from '../../foundation/settings.ts';
import type { StateMachine } from '../../interaction/machine/stateMachine.ts';
import { isRelationship, isTopic, type MapItem, type MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectThese } from '../../model/live/selection.ts';
import { unfoldAroundSelection } from '../../model/live/visibility.ts';
import type { MapRecord } from '../../model/records/mapDocument.ts';
import type { UiHooks } from '../../ui/hooks.ts';
import type { CursorPlace } from '../../ui/notes/writing/rangeAt.ts';
import type { MindMapView } from '../../view2d/mapView.ts';

/**
 * What the user was doing. It is plain data, and its members keep their names, since the page that restores it may be of a later
 * version.
 */
export interface EditingState {
  readonly matrix: Matrix;
  readonly selected: readonly { readonly guID: Guid }[];
  /** The map was open for reading, not for editing. Pages of earlier versions don't tell. */
  readonly isReading?: boolean;
  /** The controls whose panels were open, by `nameOfOpener`. */
  readonly openers: readonly string[];
  /** Where the cursor was in an open note. */
  readonly inNote?: CursorPlace | undefined;
  /** The cursor in the text of the last selected item. */
  readonly typing?: { readonly caret: readonly [number, number] };
}

export interface Handover {
  /** The text of an item is being typed. */
  readonly isTyping: boolean;
  /** That text and its item, if the user has changed it and it is not on the map yet. */
  readonly typed: { readonly item: MapObject; readonly text: string } | undefined;
  /**
   * Whether the map can be reloaded now: nothing is dragged or presented, the guided tour is off and, unless it is urgent, nobody
   * writes in a panel. Typing the text of an item is no obstacle.
   */
  canReload(isUrgent: boolean): boolean;
  /** Milliseconds since the user's last input anywhere on the page. */
  readonly idleTime: number;
  /** Ends text input, with the text on the map. Returns what the user was doing, or undefined when no map is open. */
  suspend(): EditingState | undefined;
  /** Restores that on the map that is open now. */
  resume(editing: EditingState | undefined): void;
  /** Writes the text that is being typed to the map, and lets the user type on. Returns what the user is doing. */
  commitText(): EditingState | undefined;
  /** Calls `work` once, at the next input of the user, before other listeners get the event. */
  onNextInput(work: () => void): void;
}

/** Adds the text that is being typed to the stored form of its map. The user notices nothing. */
export function addTyped({ topics, relationships }: MapRecord, typed: Handover['typed']): void {
  if (!typed) return;
  const { item, text } = typed;
  const topic = topics.find(({ guid }) => guid === item.id);
  if (topic) topic.text = text;
  const line = relationships.find(({ guid }) => guid === item.id);
  if (line) line.textNode = { ...line.textNode, text };
}

interface HandoverParts {
  readonly settings: Settings;
  readonly view: MindMapView;
  readonly ui: Pick<UiHooks, 'closeAllPanelsColorpickers' | 'cursorInNote' | 'onBackendEvent'>;
  readonly interaction: {
    readonly machine: Pick<StateMachine, 'isInState' | 'seenText' | 'go' | 'presentation' | 'isGuided'>;
  };
}

/** The controls that have opened a panel, and perhaps a list beside it. */
const OPENERS = '[aria-haspopup=dialog][aria-expanded=true]';

/** Buttons of colours have no id, so that of the field beside them is used. */
const nameOfOpener = (opener: Element): string =>
  opener.id || (opener.parentElement?.querySelector('[id]')?.id ?? '');

function openerOf(name: string): HTMLElement | null | undefined {
  const named = document.getElementById(name);
  return named instanceof HTMLInputElement ? named.parentElement?.querySelector('button') : named;
}

/** Events that count as input. Presses are not enough: some screen keyboards send no keys, and a paste or drop may need none. */
const INPUT_EVENTS = ['keydown', 'beforeinput', 'input', 'paste', 'drop', 'pointerdown', 'wheel'];

/** Finds the items by their ids, and leaves out those that were deleted. */
const sameItems = (map: MindMap, items: EditingState['selected']): MapItem[] =>
  items.map(({ guID }) => map.getItem(guID)).filter((item) => item !== null);

export function createHandover({ settings, view, ui, interaction }: HandoverParts): Handover {
  // Native hosts have text boxes of their own.
  const isTyping = () => !settings.isInWebView && interaction.machine.isInState('TypingState');
  let lastInput = performance.now();
  let atNextInput = () => {};
  const noteInput = () => {
    lastInput = performance.now();
    const work = atNextInput;
    atNextInput = () => {};
    work();
  };
  for (const type of INPUT_EVENTS)
    document.addEventListener(type, noteInput, { capture: true, passive: true });
  /** The text that the item had when the user began to type. */
  const seenText = () => {
    const item = view.map?.lastSelected;
    return item ? interaction.machine.seenText(item) : undefined;
  };
  const hasTyped = () => {
    const box = document.activeElement;
    return isTyping() && box instanceof HTMLTextAreaElement && box.value !== seenText();
  };
  const resume = (editing: EditingState | undefined) => {
    const { map } = view;
    if (!map || !editing) return;
    const { matrix, selected, isReading, openers, inNote, typing } = editing;
    view.viewportOf(map).setMatrix(Object.assign(Matrix.identity, matrix));
    const items = sameItems(map, selected);
    // Also for an empty selection: a map opens with a topic selected, whose text the next letters would replace.
    selectThese(map, items);
    unfoldAroundSelection(map);
    // What was open for editing would let readers change the map.
    if (isForReading(settings) && isReading === false) return;
    if (inNote) ui.onBackendEvent('doGoOnInNote', inNote);
    for (const name of openers) openerOf(name)?.click();
    const last = items.at(-1);
    if (!typing || !(isTopic(last) || isRelationship(last))) return;
    interaction.machine.go('TypingState', last, { caret: 'atEnd' });
    const box = document.activeElement;
    if (box instanceof HTMLTextAreaElement) box.setSelectionRange(...typing.caret);
  };
  const readEditingState = (): EditingState | undefined => {
    const { map } = view;
    if (!map) return undefined;
    const box = document.activeElement;
    const isBox = box instanceof HTMLTextAreaElement;
    const typing = {
      caret: isBox ? ([box.selectionStart, box.selectionEnd] as const) : ([0, 0] as const),
    };
    return {
      matrix: view.viewportOf(map).getCurrentMatrix(),
      selected: map.selectedItems.filter((item) => item !== map).map(({ id }) => ({ guID: id })),
      isReading: isForReading(settings),
      openers: Array.from(document.querySelectorAll(OPENERS), nameOfOpener),
      inNote: ui.cursorInNote(),
      ...(isTyping() && { typing }),
    };
  };
  const suspend = () => {
    const editing = readEditingState();
    // The text box and the note write their text to the map when they close.
    if (editing) ui.closeAllPanelsColorpickers(true);
    return editing;
  };
  return {
    get idleTime() {
      return performance.now() - lastInput;
    },
    get isTyping() {
      return isTyping();
    },
    get typed() {
      const item = view.map?.lastSelected;
      const box = document.activeElement;
      const text = hasTyped() && box instanceof HTMLTextAreaElement ? box.value : '';
      return item && text ? { item, text } : undefined;
    },
    canReload(isUrgent) {
      const { machine } = interaction;
      // The tour would not go on after it.
      if (machine.isGuided) return false;
      const isWriting = isUrgent && machine.isInState('BlockedState');
      const isResting =
        isWriting || machine.isInState('IdleState') || machine.isInState('MultiSelectionState');
      // Readers may be watching how the map was created.
      const isReading = isForReading(settings) && !machine.presentation;
      return isTyping() || ((isResting || isReading) && !settings.actionDown);
    },
    suspend,
    resume,
    commitText() {
      if (!isTyping()) return readEditingState();
      const editing = suspend();
      resume(editing);
      return editing;
    },
    onNextInput(work) {
      atNextInput = work;
    },
  };
}
