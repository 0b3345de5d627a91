/** What the states reach beyond themselves. */
import type { Notice } from '../../foundation/notice.ts';
import type { PagePoint } from '../../foundation/point.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { IMindMapViewCommands } from '../../view2d/commands.ts';
import type { KeyName } from '../input/keyNames.ts';
import type { AState } from './state.ts';

/** Which keys are held now. */
export interface HeldKeys {
  readonly shift: boolean;
  readonly ctrl: boolean;
  readonly super: boolean;
  readonly space: boolean;
  isHeld(key: KeyName): boolean;
}

/**
 * What the user is to do now: choose the other end of a relationship, or the size of a picture, or say what becomes of a
 * topic that lies on another one.
 */
export type NextStep = 'otherEnd' | 'anotherEnd' | 'pictureSize' | 'hangOrLay';

export interface MachinaParts {
  mapVC: IMindMapViewCommands;
  keys: HeldKeys;
  /** The machine keeps `actionDown` and `actionWasFinger` in it. */
  settings: Settings;
  /** The hand has begun something, or let go of something that others wait for. */
  handNotice: Notice;
  page: {
    /** A press on the map: the page closes its text box and panels. Answers whether one was open. */
    touchDown(wasFinger: boolean): boolean;
    /** Enter, for the page's own field that waits for it. */
    kbEnter(): void;
    /** Opens the notes of what is selected. */
    triggerStartNotes(): void;
    /** Lists the links of what is selected. */
    triggerStartLinks(): void;
    /** Where new topics are named at once, opens text input on the one that is selected now. */
    maybeOpenKeyboardWhenUserCreatedTopic(): void;
    /** Opens the text box over the middle of the text; the matrix is the view's, from there. */
    triggerUserInputMenu(x: number, y: number, matrix: string, text: string, selectAll: boolean): void;
    /** Whether the browser writes into the text box the letter by which it opens; else the box is told. */
    writesLetters(): boolean;
    /** The text has come to stand elsewhere while the box is open. */
    moveTextBox(middle: PagePoint): void;
    /** Something has been begun, and the user is to go on with it; nothing once that is done or given up. */
    tellNextStep(step: NextStep | null): void;
    triggerStartCustomProperties(properties: readonly object[]): void;
  };
  /** A native app around the page. */
  host: {
    /** In a page, a new window. */
    openLink(address: string): void;
    onTapOnMap(): void;
    doShowUserInputMenu(x: number, y: number, text: string, selectAll: boolean): void;
    /** Text input has ended without a text. */
    onInputTextDismissed(): void;
  };
  /** Searches the web for the selected topic. `done` is for programs that go on when everything has found its place. */
  webCloud: {
    /** 1 to 3: how much to bring. */
    explore(detail: number, done?: () => void): void;
    lookup(done?: () => void): void;
    /** A topic has got its first text of its own. */
    tryAutomaticLookUp(topic: PTopic): void;
  };
  /** Makes the state that every interaction returns to, for editing or for reading; it may act on `item`. */
  idle(item?: unknown): AState;
}
