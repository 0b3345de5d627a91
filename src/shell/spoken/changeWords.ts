import { isAlive, isBoundary, isRelationship, isTopic, type MapItem } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { actionWord, changesOnlySlides } from '../../model/properties/edits.ts';

const KINDS = [
  ['topic', isTopic],
  ['relationship', isRelationship],
  ['boundary', isBoundary],
] as const;

const plural = (word: string): string => (word.endsWith('y') ? `${word.slice(0, -1)}ies` : `${word}s`);

/** "4 topics, 1 relationship" */
function countOf(items: ReadonlySet<MapItem>): string {
  return KINDS.flatMap(([word, isKind]) => {
    const count = [...items].filter((item) => isKind(item)).length;
    return count > 0 ? [`${count} ${count === 1 ? word : plural(word)}`] : [];
  }).join(', ');
}

const WAYS: Readonly<Record<MapChange['cause'], string>> = {
  edit: 'Changed',
  undo: 'Undone',
  redo: 'Redone',
  sync: '',
};

/** "Owl has added 2 topics". Topics of users who have left are skipped, since only users who are there have a name. */
export function additionWords(added: ReadonlySet<MapItem>, me: string): string {
  const items = [...added].filter((item) => isAlive(item) && item.lastUser && item.lastUser !== me);
  const names = new Set(items.map(({ lastUser }) => lastUser));
  const countBy = (name?: string) => countOf(new Set(items.filter(({ lastUser }) => lastUser === name)));
  return Array.from(names, (name) => `${name} has added ${countBy(name)}`).join('. ');
}

const wordOf = (kind: number): string | undefined =>
  actionWord(kind)
    ?.replace(/\++$/, ' added')
    .replace(/-+$/, ' removed')
    .replace(/ pos$/, ' position')
    .replace(/^ref \d$/, 'line end')
    .replace(/^point \d$/, 'bend');

/**
 * What undo or redo has done to the recorded views, as the map itself shows nothing of that. Empty for all other changes: when a
 * view is recorded, its button shows that.
 */
export function slideWords({ kind, cause }: MapChange, { viewPresentations: [views] }: MindMap): string {
  if (!changesOnlySlides(kind) || !views || cause === 'edit' || cause === 'sync') return '';
  const count = views.matrices.length + views.obj3DFrames.length;
  return `${WAYS[cause]}, ${wordOf(kind)}. Recorded views: ${count}`;
}

/** What a command did: "Deleted, 4 topics". Empty for changes by other users, who may be many. */
export function changeWords({ kind, cause, created, deleted, hidden, revealed }: MapChange): string {
  if (cause === 'sync' || changesOnlySlides(kind)) return '';
  const word = wordOf(kind);
  const come = created.size > 0 ? created : deleted;
  if (come.size > 0 && word) return `${word.charAt(0).toUpperCase()}${word.slice(1)}, ${countOf(come)}`;
  if (hidden.size > 0) return `Folded, ${countOf(hidden)}`;
  if (revealed.size > 0) return `Unfolded, ${countOf(revealed)}`;
  return [WAYS[cause], word].filter(Boolean).join(', ');
}
