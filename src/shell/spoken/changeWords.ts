import { isAlive, isBoundary, isRelationship, isTopic, type MapItem } from '../../model/live/item.ts';
import { Note } from '../../model/live/items/textParts.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { actionWord, changesOnlySlides, EditKind } from '../../model/properties/edits.ts';
import { nameOf } from './itemWords.ts';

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

/** Whose note undo or redo has changed, if its mark on the map stays as it was. Empty for all other changes. */
export function noteWords({ kind, cause, setCells }: MapChange): string {
  if (kind !== EditKind.property_Change_Topic_note_html || cause === 'edit' || cause === 'sync') return '';
  const names = [...setCells].flatMap(([{ owner }, { value }]) => {
    const isMarked = owner instanceof Note && value !== '' && owner.html.getValue() !== '';
    return isMarked ? [`“${nameOf(owner.recordOwner)}”`] : [];
  });
  return names.length > 0 ? `${WAYS[cause]} in the notes of ${names.join(', ')}` : '';
}

/**
 * What a command did: "Deleted, 4 topics". Empty for changes by other users, who may be many, and for those that a message on the
 * page tells.
 */
export function changeWords(change: MapChange): string {
  const { kind, cause, created, deleted, hidden, revealed } = change;
  if (cause === 'sync' || changesOnlySlides(kind) || noteWords(change)) return '';
  const word = wordOf(kind);
  const come = created.size > 0 ? created : deleted;
  if (come.size > 0 && word) return `${word.charAt(0).toUpperCase()}${word.slice(1)}, ${countOf(come)}`;
  if (hidden.size > 0) return `Folded, ${countOf(hidden)}`;
  if (revealed.size > 0) return `Unfolded, ${countOf(revealed)}`;
  return [WAYS[cause], word].filter(Boolean).join(', ');
}
