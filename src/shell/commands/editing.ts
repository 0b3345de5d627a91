/** New items, the clipboard, the history, and the texts of items. */
import { copySelected, cutSelected } from '../../model/live/copyTree.ts';
import { createBoundary } from '../../model/live/createLines.ts';
import { createTopicByUser } from '../../model/live/createTopics.ts';
import { deleteSelected } from '../../model/live/deleteSelected.ts';
import { changeLinks, changeNotes } from '../../model/live/formats.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { pasteSelected } from '../../model/live/paste.ts';
import { detachSelectedTopics } from '../../model/live/reparent.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { PUserWantedTopicType as Wanted } from '../../model/properties/viewEnums.ts';
import type { Commands } from '../commandTypes.ts';
import type { Editor } from '../editor.ts';

/** A new item becomes the selection; so does nothing, when none could be made. */
const add = (kind: Wanted) => (map: PMapDocument) => selectOnly(map, createTopicByUser(map, kind));

export const editingCommands = ({ hands }: Editor) =>
  ({
    addTopic: add(Wanted.child),
    addSibling: add(Wanted.sibling),
    addCallout: add(Wanted.callout),
    addFloating: (map) => selectOnly(map, hands().mapVC.createFloating()),
    addRelationship: () => hands().mapVC.startRelation(),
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
  }) satisfies Partial<Commands>;
