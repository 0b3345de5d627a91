import { expect, test, vi } from 'vitest';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { deleteSelected } from '../../../model/live/commands/deleteSelected.ts';
import { writeNote } from '../../../model/live/commands/notesAndLinks.ts';
import { select } from '../../../model/live/testing/commands.ts';
import { mapOf } from '../../../model/live/testing/outline.ts';
import { MapNews } from './mapNews.ts';

test('a message disappears as soon as nothing of it is true any more', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (name: string) => stored.get(name) ?? null,
    setItem: (name: string, text: string) => stored.set(name, text),
  });
  const { map, stack, topic } = openWithHistory(mapOf('C\n  A\n    A1\n  B'));
  const [a, b] = [topic('A'), topic('B')];
  const shown = new Set<unknown>();
  const onBackendEvent = (name: string, text: unknown) =>
    name === 'onNewsOver' ? shown.delete(text) : shown.add(text) !== undefined;
  const news = new MapNews({ onBackendEvent }, map);
  const remove = (name: string) => {
    select(map, topic(name));
    deleteSelected(map);
  };
  remove('A');
  remove('B');
  news.onSelectionDeleted([a, b]);
  news.onDeletedUnread(new Map([[a.id, ['unread']]]), true);
  stack.undo();
  expect(shown.size).toBe(2);
  stack.undo();
  expect([...shown]).toEqual([]);

  news.onReturned([topic('A'), topic('A1')]);
  remove('B');
  expect([...shown]).toEqual([expect.stringMatching(/so it is back: “A”$/)]);
  news.onUndeleted([b.id]);
  expect(shown.size).toBe(1);
  news.onUndeleted([a.id]);
  expect([...shown]).toEqual([]);

  // The message stays as long as the note contains both versions of the line.
  const versions = ['0 <p>mine</p>', '0 <p>theirs</p>'];
  writeNote(map, '<p>mine</p><p>theirs</p><p>more</p>', topic('A'));
  news.onLineConflicts([{ topic: a.id, versions }]);
  writeNote(map, '<p><b>mine</b> and on</p><p>theirs</p>', topic('A'));
  expect([...shown]).toEqual([expect.stringMatching(/Both versions stand there now: “A”$/)]);
  writeNote(map, '<p>theirs</p>', topic('A'));
  expect([...shown]).toEqual([]);
  news.onLineConflicts([{ topic: a.id, versions }]);
  writeNote(map, '<p>theirs</p><p>theirs too</p>', topic('A'));
  expect([...shown]).toEqual([]);
  news.onLineConflicts([{ topic: a.id, versions: ['0 <p><br></p>', '0 <p>theirs</p>'] }]);
  writeNote(map, '<p>theirs</p><p>more</p>', topic('A'));
  expect([...shown]).toEqual([]);

  // The message stays when the map is reopened, unless others have made it untrue meanwhile.
  news.onReturned([topic('A')]);
  news.close();
  const next = new MapNews({ onBackendEvent }, map);
  next.removeOutdated();
  expect(shown.size).toBe(1);
  next.close();
  remove('A');
  new MapNews({ onBackendEvent }, map).removeOutdated();
  expect([...shown]).toEqual([]);
});

test('a message from before an update of the editor stays as long as it is true', () => {
  const { map, topic } = openWithHistory('C\n  A');
  const report = { text: 'It is back: “A”', items: [topic('A').id], areThere: true };
  vi.stubGlobal('sessionStorage', { getItem: () => JSON.stringify([report]) });
  const onBackendEvent = vi.fn();
  new MapNews({ onBackendEvent }, map).removeOutdated();
  expect(onBackendEvent).not.toHaveBeenCalled();
});
