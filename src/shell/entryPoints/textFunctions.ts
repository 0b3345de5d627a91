/** The texts, notes and links of items, and what the page and hosts ask of the interaction on the map. */
import { applyRequestedFormats } from '../../importExport/hostFormats.ts';
import { addRequestedTopics } from '../../importExport/hostTopics.ts';
import { changeLinks } from '../../model/live/commands/notesAndLinks.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Editor } from '../editor.ts';
import type { EntryPointFunctions } from './bind.ts';
import { noteSubmitter } from './openNote.ts';

/** The commands that add a topic, by the numbers that hosts send. */
const ADDING = new Map<string, 'addFloating' | 'addSibling' | 'addCallout'>([
  ['0', 'addFloating'],
  ['1', 'addSibling'],
  ['3', 'addCallout'],
]);

export const textFunctions = ({ interaction }: Editor) => {
  const openText = ({ lastSelectedTopic: topic }: MindMap) => {
    if (topic) interaction.machine.go('TypingState', topic);
  };
  const submitNote = noteSubmitter(interaction.machine);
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
