/** New items, the clipboard, the history, and the texts of items. */

import { applyRequestedFormats } from '../../importExport/hostFormats.ts';
import { addRequestedTopics } from '../../importExport/hostTopics.ts';
import { changeTopicText } from '../../interaction/states/typingState.ts';
import { copyAndKeep, cutAndKeep, pasteKept } from '../../model/live/clipboard/lastCopied.ts';
import { addBoundary } from '../../model/live/commands/createLines.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { detachSelectedTopics } from '../../model/live/commands/reparent.ts';
import { groupAfter } from '../../model/live/edit.ts';
import { changeLinks, writeNote } from '../../model/live/formats/formats.ts';
import { isRelationship, isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import type { Editor } from '../editor.ts';
import type { Commands } from './commandTypes.ts';

export const editingCommands = ({ hands }: Editor) => {
  /** Selects the new item, or nothing when none could be made. */
  const adding = (create: (map: MindMap) => Topic | null) => (map: MindMap) => {
    selectOnly(map, create(map));
    hands().machine.parts.page.maybeOpenKeyboardWhenUserCreatedTopic();
  };
  const ofKind = (kind: NewTopicKind) => adding(() => hands().viewCommands.createTopic(kind));
  const adders = {
    addTopic: ofKind(NewTopicKind.child),
    addSibling: ofKind(NewTopicKind.sibling),
    addCallout: ofKind(NewTopicKind.callout),
    addFloating: adding(() => hands().viewCommands.createFloating()),
  };
  /** By the numbers that hosts send. */
  const adderOf = new Map([
    ['0', adders.addFloating],
    ['1', adders.addSibling],
    ['3', adders.addCallout],
  ]);
  /** The undo step that `submitNotes` made last, and what the map was blocked for then: the open notes panel. */
  let written: { readonly step: object | undefined; readonly blocking: object | undefined } | undefined;
  /** The page submits an open note repeatedly. All of these changes are grouped into one undo step. */
  const submitNote = (map: MindMap, html: string, topic: Topic | null | undefined) => {
    const { blocking } = hands().machine;
    const { lastStep } = map.stack;
    const write = () => writeNote(map, html, topic);
    if (blocking && written?.blocking === blocking) groupAfter(map, written.step, write);
    else write();
    if (map.stack.lastStep !== lastStep) written = { step: map.stack.lastStep, blocking };
  };
  return {
    ...adders,
    addRelationship: () => hands().viewCommands.startRelation(),
    addBoundary,
    detachSelectedTopics,
    deleteSelected: (map) => deleteSelected(map),
    copySelected: copyAndKeep,
    cutSelected: cutAndKeep,
    pasteSelected: () => pasteKept(() => hands().viewCommands.pasteSelected()),
    undo: () => hands().viewCommands.undo(),
    redo: () => hands().viewCommands.redo(),

    submitText: (_map, text) => hands().machine.submitText(text),
    changeText(map, text) {
      const item = map.lastSelected;
      if (text !== undefined && (isTopic(item) || isRelationship(item)))
        changeTopicText(item, text, hands().machine.parts);
    },
    enterUserInputMenuState: () => hands().editText(),
    submitTextThenAddTopicThenEnterUserInputMenuState(map, text, kind = '') {
      hands().machine.submitText(text);
      const add = adderOf.get(kind) ?? adders.addTopic;
      add(map);
      hands().editText();
    },
    submitNotes(map, html, ids) {
      if (html !== undefined) submitNote(map, html, ids && (map.getTopics(ids)[0] ?? null));
    },
    getValueForNotes: (map) => map.lastSelectedTopic?.note.html.getValue() ?? null,
    changeLinks(map, links, ids) {
      const topics = ids && map.getTopics(ids);
      if (topics?.length !== 0) changeLinks(map, links, topics);
    },
    konstruktion: addRequestedTopics,
    modification: applyRequestedFormats,
    getValueForLinks: (map) => map.selectedTopics.at(-1)?.link.getValue() ?? null,
  } satisfies Partial<Commands>;
};
