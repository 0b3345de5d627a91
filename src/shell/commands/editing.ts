/** New items, the clipboard, the history, and the texts of items. */
import { Point } from '../../foundation/point.ts';
import { copySelected, cutSelected } from '../../model/live/copyTree.ts';
import { createBoundary, createRelation } from '../../model/live/createLines.ts';
import { createFloatingU, createTopicByUser } from '../../model/live/createTopics.ts';
import { deleteSelected } from '../../model/live/deleteSelected.ts';
import { changeLinks, changeNotes } from '../../model/live/formats.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { pasteSelected } from '../../model/live/paste.ts';
import { getPlaceHolder, setPlaceHolder } from '../../model/live/placement.ts';
import { detachSelectedTopics } from '../../model/live/reparent.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { PTopic } from '../../model/live/topic.ts';
import { isMapItem } from '../../model/live/walks.ts';
import { PUserWantedTopicType as Wanted } from '../../model/properties/viewEnums.ts';
import type { Commands } from '../commandTypes.ts';
import type { Editor } from '../editor.ts';

export const editingCommands = ({ hands }: Editor) => {
  /** The new topic becomes the selection, also when there is none. */
  const select = (map: PMapDocument, topic: PTopic | null) => {
    selectOnly(map, topic);
  };
  const add = (kind: Wanted) => (map: PMapDocument) => select(map, createTopicByUser(map, kind));

  return {
    addTopic: add(Wanted.child),
    addSibling: add(Wanted.sibling),
    addCallout: add(Wanted.callout),
    addFloating(map) {
      const place = getPlaceHolder(map)?.getCenter() ?? Point.empty;
      setPlaceHolder(map, null);
      select(map, createFloatingU(map, place));
    },
    addRelationship(map) {
      const [start, end, ...others] = map.selectedItems.filter(isMapItem);
      if (start && end && others.length === 0) createRelation(map, start, end);
    },
    addBoundary: (map) => selectOnly(map, createBoundary(map, map.selectedTopics)),
    detachSelectedTopics,
    deleteSelected: (map) => deleteSelected(map),
    copySelected,
    cutSelected,
    pasteSelected,
    undo: (map) => map.stack.undo(),
    redo: (map) => map.stack.redo(),

    submitText: (_map, text = '') => void hands().machina.invoke('doChangeTopicText', text),
    submitNotes: (map, html = '') => changeNotes(map, html),
    getValueForNotes: (map) => map.lastSelectedTopic?.note.html.getValue() ?? null,
    changeLinks,
    getValueForLinks: (map) => map.selectedTopics.at(-1)?.link.getValue() ?? null,
  } satisfies Partial<Commands>;
};
