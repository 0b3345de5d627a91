import { expect, it } from 'vitest';
import { createSettings } from '../../foundation/settings.ts';
import { ensureTopicSelected } from '../../model/live/selection.ts';
import { select } from '../../model/live/testing/commands.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { MindMapView } from '../../view2d/mapView.ts';
import { createHandover } from './handover.ts';

it.each([[[]], [['A']], [['A', 'B']]])(
  'selects %j again on the map that takes the place of the open one',
  (names) => {
    const settings = createSettings();
    const canvas = document.createElement('canvas');
    const view = new MindMapView({ settings, canvas, ui: { resized() {} } });
    const machine = { isInState: () => false, seenText: () => undefined, go: () => false };
    const frontEnd = {
      closeAllPanelsColorpickers() {},
      cursorInNote: () => undefined,
      onBackendEvent: () => true,
    };
    const handover = createHandover({ settings, view, frontEnd, interaction: () => ({ machine }) });
    const [before, after] = [openTestMap('C\n  A\n  B').map, openTestMap('C\n  A\n  B').map];
    view.activate(before);
    select(before, ...names);

    // Another page gets it as JSON.
    const editing = JSON.parse(JSON.stringify(handover.suspend()));
    view.activate(after);
    ensureTopicSelected(after);
    handover.resume(editing);
    expect(after.selectedTopics.map(({ text }) => text.getValue())).toEqual(names);
  },
);
