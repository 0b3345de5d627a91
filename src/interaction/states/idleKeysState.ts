import { TimeStuff } from '../../foundation/timers.ts';
import { isRelationship } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { PUserWantedTopicType } from '../../model/properties/viewEnums.ts';
import type { KeyArgs } from '../machine/events.ts';
import { IdleBaseState } from './idleBaseState.ts';

const { sibling, child, callout } = PUserWantedTopicType;

/** Milliseconds between two topics: keys that are pressed together make one. */
const CREATION_PAUSE = 100;

/** What the keyboard does while the map rests: new topics, deletion, and typing on the selected item. */
export abstract class IdleKeysState extends IdleBaseState {
  #lastCreation = TimeStuff.initAmortizer();

  override kb_enter(args: KeyArgs): void {
    super.kb_enter(args);
    this.#create(() => this.mapVC.createCentralOrTopic(sibling));
  }

  /** Tab would take the focus away. */
  kb_insert_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  kb_insert(): void {
    this.#create(() => this.mapVC.createTopic(this.keys.shift ? callout : child));
  }

  #create(make: () => PTopic | null): void {
    const note = (now: number) => {
      this.#lastCreation = now;
    };
    if (!TimeStuff.amortize(this.#lastCreation, note, CREATION_PAUSE)) return;
    const topic = this.#createAtMark() ?? make();
    this.mapVC.setSelected(topic);
    if (topic && topic === this.mapVC.p.central) this.goIdle();
  }

  /** With nothing selected, a topic goes where the user has clicked. */
  #createAtMark(): PTopic | null {
    const isWanted = this.mapVC.getPlaceHolder() && !this.#selected;
    return isWanted ? this.mapVC.createFloating() : null;
  }

  get #selected() {
    const { lastSelected, lastSelectedTopic } = this.mapVC.p;
    return isRelationship(lastSelected) ? lastSelected : lastSelectedTopic;
  }

  kb_any_letter_down(): void {
    this.#write();
  }

  kb_any_number_down(): void {
    this.#write();
  }

  kb_any_specials1_down(): void {
    this.#write();
  }

  kb_any_specials2_down(): void {
    this.#write();
  }

  /** The key's character is typed into the text box, which has the focus by then. */
  #write(): void {
    if (this.keys.ctrl || this.keys.super) {
      this.go('MultiSelectionState');
      return;
    }
    let item = this.#selected;
    if (!item && this.mapVC.getPlaceHolder()) {
      item = this.mapVC.createFloating();
      this.mapVC.setSelected(item);
    }
    if (item) this.go('UserInputMenuState', item);
  }

  /** Some browsers go back a page. */
  kb_backspace_down(args: KeyArgs): void {
    args.original_PreventAndStop();
  }

  kb_backspace(): void {
    this.kb_delete();
  }

  kb_delete(): void {
    this.mapVC.deleteSelected();
    this.goIdle();
  }

  kb_ctrl_down(): void {
    this.go('MultiSelectionState');
  }

  kb_super_down(args: KeyArgs): void {
    args.original_PreventAndStop();
    this.go('MultiSelectionState');
  }

  kb_end(): void {
    if (this.keys.shift) this.mapVC.detachSelectedTopics();
  }
}
