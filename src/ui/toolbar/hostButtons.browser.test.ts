/*
 * Opens pages with extra buttons or settings, as a host might, and checks what the buttons call
 * and which controls remain.
 */
import { expect, test } from 'vitest';
import { byId, find } from '../dom.ts';
import { openPage } from '../testing/openPage.ts';

const EDITS = ['icon_cut', 'icon_copy', 'icon_paste', 'icon_delete'];
/**
 * The markup is added to the page before binding, so the handlers find these buttons by their ids.
 */
const extra = [...EDITS, 'research'].map((id) => `<button type="button" id="${id}"></button>`).join('');

test('buttons that a page of a host brings do their work', () => {
  const { core } = openPage({ extra });
  for (const id of EDITS) byId(id).click();
  expect(core.calls).toEqual(['cutSelected', 'copySelected', 'pasteSelected', 'deleteSelected']);
  expect(find('research')).not.toBeNull();
  // The same markup loses `research` when the user is a demo user.
  openPage({ extra, user: 'demo' });
  expect(find('research')).toBeNull();
});

test('a host that hides notes has no tool for them', () => {
  for (const hideNotes of [false, true]) {
    const { ui } = openPage({ settings: { hideNotes } });
    expect(ui.isNotesEditorCompatible()).toBe(!hideNotes);
    expect(document.getElementById('icon_notes') === null).toBe(hideNotes);
  }
});
