/** The texts, notes and links of items, and what the page and hosts ask of the interaction on the map. */
import { differenceOf } from '../../foundation/difference.ts';
import { applyRequestedFormats } from '../../importExport/hostFormats.ts';
import { addRequestedTopics } from '../../importExport/hostTopics.ts';
import { changeLinks, writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { groupAfter } from '../../model/live/edit.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Editor } from '../editor.ts';
import type { EntryPointFunctions } from './bind.ts';

/** The commands that add a topic, by the numbers that hosts send. */
const ADDING = new Map<string, 'addFloating' | 'addSibling' | 'addCallout'>([
  ['0', 'addFloating'],
  ['1', 'addSibling'],
  ['3', 'addCallout'],
]);

/** What people have written in a note, with a word for each picture. Its formats don't count, nor where a picture is stored. */
const contentOf = (html: string) => html.replace(/<(img\b)?[^>]*>/g, '$1');

/** Letters. Who takes out more at once may miss them later; less is a correction. */
const MOST_CORRECTED = 20;

function losesWords(formerHtml: string, html: string): boolean {
  const { start, ends } = differenceOf(contentOf(formerHtml), contentOf(html));
  return ends[0] - start > MOST_CORRECTED;
}

export const textFunctions = ({ interaction }: Editor) => {
  const openText = ({ lastSelectedTopic: topic }: MindMap) => {
    if (topic) interaction.machine.go('TypingState', topic);
  };
  /** The undo step that `submitNotes` made last, and what the map was blocked for then: the open notes panel. */
  let written: { readonly step: object | undefined; readonly blocking: object | undefined } | undefined;
  /**
   * The page submits an open note repeatedly. These changes are grouped into one undo step, but not with one that has taken words
   * out: by mistake, perhaps, and the note's own undo ends with its panel.
   */
  const submitNote = (map: MindMap, html: string, topic: Topic | null | undefined) => {
    const { blocking } = interaction.machine;
    const { lastStep } = map.stack;
    const write = () => writeNote(map, html, topic);
    const former = (topic ?? map.lastSelectedTopic)?.note.html.getValue() ?? '';
    const goesOn = blocking && written?.blocking === blocking && !losesWords(former, html);
    if (goesOn) groupAfter(map, written?.step, write);
    else write();
    if (map.stack.lastStep !== lastStep) written = { step: map.stack.lastStep, blocking };
  };
  return {
    submitText: (_map, text) => interaction.machine.submitText(text),
    enterUserInputMenuState: openText,
    submitTextThenAddTopicThenEnterUserInputMenuState(map, text, kind = '') {
      const { machine } = interaction;
      machine.submitText(text);
      machine.commands[ADDING.get(kind) ?? 'addTopic'](map);
      openText(map);
    },
    submitNotes(map, html, ids) {
      if (html !== undefined) submitNote(map, html, ids && (map.getTopics(ids)[0] ?? null));
    },
    getValueForNotes: (map) => map.lastSelectedTopic?.note.html.getValue() ?? null,
    changeLinks(map, links, ids) {
      const topics = ids && map.getTopics(ids);
      if (topics?.length !== 0) changeLinks(map, links, topics);
    },
    getValueForLinks: (map) => map.selectedTopics.at(-1)?.link.getValue() ?? null,
    konstruktion: addRequestedTopics,
    modification: applyRequestedFormats,

    enterMultiSimpleSelectState() {
      interaction.machine.quit();
      interaction.machine.go('TouchSelectionState');
    },
    enterBlockedState: () => interaction.machine.block(),
    leaveBlockedState: () => interaction.machine.unblock(),
    machinaQuit: () => interaction.machine.quit(),
  } satisfies Partial<EntryPointFunctions>;
};
