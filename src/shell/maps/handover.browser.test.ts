import { expect, it, vi } from 'vitest';
import { PageMode } from '../../foundation/pageMode.ts';
import { createSettings } from '../../foundation/settings.ts';
import { ensureTopicSelected } from '../../model/live/selection.ts';
import { select } from '../../model/live/testing/commands.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { MindMapView } from '../../view2d/mapView.ts';
import { createHandover } from './handover.ts';

function openPage(state?: string) {
  const settings = createSettings();
  const canvas = document.createElement('canvas');
  const view = new MindMapView({ settings, canvas, ui: { resized() {} } });
  const go = vi.fn(() => true);
  const machine: Parameters<typeof createHandover>[0]['interaction']['machine'] = {
    isInState: (name) => name === state,
    seenText: () => undefined,
    go,
    presentation: undefined,
    isGuided: false,
  };
  const ui = {
    closeAllPanelsColorpickers() {},
    cursorInNote: () => undefined,
    onBackendEvent: () => true,
  };
  const handover = createHandover({ settings, view, ui, interaction: { machine } });
  return { settings, view, handover, machine, go };
}

it.each([[[]], [['A']], [['A', 'B']]])(
  'selects %j again on the map that takes the place of the open one',
  (names) => {
    const { view, handover } = openPage();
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

it('a text that was being typed goes on where the map is edited, but not where it is opened for reading', () => {
  const { settings, view, handover, go } = openPage('TypingState');
  const { map } = openTestMap('C\n  A');
  view.activate(map);
  select(map, 'A');
  const editing = handover.suspend();
  handover.resume(editing);
  expect(go).toHaveBeenCalledOnce();
  settings.pageMode = PageMode.readOnly;
  handover.resume(editing);
  expect(go).toHaveBeenCalledOnce();
});

it('the map of readers is not reloaded while they watch how it was created', () => {
  const { settings, handover, machine } = openPage();
  settings.pageMode = PageMode.readOnly;
  expect(handover.canReload(false)).toBe(true);
  machine.presentation = 'AnimateCreationState';
  expect([handover.canReload(false), handover.canReload(true)]).toEqual([false, false]);
});

it('the map is not reloaded during the guided tour, which would not go on', () => {
  const { handover, machine } = openPage('IdleState');
  expect(handover.canReload(false)).toBe(true);
  Object.assign(machine, { isGuided: true });
  expect([handover.canReload(false), handover.canReload(true)]).toEqual([false, false]);
});
