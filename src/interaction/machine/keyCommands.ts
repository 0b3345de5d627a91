import { TimeStuff } from '../../foundation/timers.ts';
import { isRelationship } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { MoveDirection } from '../../model/live/keyboardMove.ts';
import { PUserWantedTopicType } from '../../model/properties/viewEnums.ts';
import type { KeyCommand } from '../keyTable.ts';
import type { Machina } from './machina.ts';

const { sibling, child, callout } = PUserWantedTopicType;

/** Milliseconds between two topics without a text between them: keys that are pressed together make one. */
const CREATION_PAUSE = 100;

/** What the commands of the table of keys do. */
export function createKeyCommands(machina: Machina): Readonly<Record<KeyCommand, () => void>> {
  const { mapVC } = machina.parts;
  let lastCreation = TimeStuff.initAmortizer();

  const selected = () => {
    const { lastSelected, lastSelectedTopic } = mapVC.p;
    return isRelationship(lastSelected) ? lastSelected : lastSelectedTopic;
  };
  /** With nothing selected, a topic goes where the user has clicked. */
  const createAtMark = () => (mapVC.getPlaceHolder() && !selected() ? mapVC.createFloating() : null);
  const create = (make: () => PTopic | null) => {
    const note = (now: number) => {
      lastCreation = now;
    };
    if (!TimeStuff.amortize(lastCreation, note, CREATION_PAUSE)) return;
    const topic = createAtMark() ?? make();
    mapVC.setSelected(topic);
    if (topic && topic === mapVC.p.central) machina.setStateIdle();
  };

  return {
    addSibling: () => create(() => mapVC.createCentralOrTopic(sibling)),
    addTopic: () => create(() => mapVC.createTopic(child)),
    addCallout: () => create(() => mapVC.createTopic(callout)),
    addRelationship: () => mapVC.startRelation(),
    addBoundary: () => mapVC.setSelected(mapVC.createBoundary(mapVC.p.selectedTopics)),
    /** The character itself is typed into the text box, which has the keyboard by then. */
    write() {
      lastCreation = TimeStuff.initAmortizer();
      let item = selected();
      if (!item) {
        item = createAtMark();
        if (item) mapVC.setSelected(item);
      }
      if (item) machina.go('UserInputMenuState', item);
    },
    deleteSelected() {
      mapVC.deleteSelected();
      machina.setStateIdle();
    },
    detachSelectedTopics: () => mapVC.detachSelectedTopics(),

    undo: () => mapVC.undo(),
    redo: () => mapVC.redo(),
    cutSelected: () => mapVC.cutSelected(),
    copySelected: () => mapVC.copySelected(),
    pasteSelected: () => mapVC.pasteSelected(),

    goUp: () => mapVC.keyboardMove(MoveDirection.up),
    goDown: () => mapVC.keyboardMove(MoveDirection.down),
    goLeft: () => mapVC.keyboardMove(MoveDirection.left),
    goRight: () => mapVC.keyboardMove(MoveDirection.right),
    selectAll: () => mapVC.selectAll(true, true, true),
    selectTopics: () => mapVC.selectAll(true, false, false),
    selectLines: () => mapVC.selectAll(false, true, true),

    sway: () => mapVC.oscillateEnter(),
    switchShadows() {
      const { frames } = mapVC.p.ports;
      frames.skipShadow = !frames.skipShadow;
    },
  };
}
