/**
 * Merges the versions of two users who have changed the note of a topic at the same time. The result has the changes of both,
 * line by line. Of a line that both have changed it has both versions, but rows of tables are merged cell by cell.
 */
import { diff } from 'lib0/diff/patience';
import { differenceOf } from '../difference.ts';
import { Guid } from '../guid.ts';
import { depthOf, linesOf, noteOf } from './noteLines.ts';

/** A line without a text has been removed. Its identifier stays, as another user may still have the line. */
export interface NoteLine {
  readonly id: string;
  readonly text?: string | undefined;
}

const isPresent = ({ text }: NoteLine) => text !== undefined;

const byId = (lines: readonly NoteLine[]) => new Map(lines.map((line) => [line.id, line]));

export const textsOf = (lines: readonly NoteLine[]): string[] => lines.flatMap(({ text }) => text ?? []);

/** Identifiers begin with a hash of the text. The next character tells whether this user has read or written the line. */
const HASH_LENGTH = 12;
const [READ, WRITTEN] = ['#', '.'];
const hashOf = (text: string) => Guid.from(text).slice(-HASH_LENGTH);

/** Splits a note into lines. They have the same identifiers for everybody who reads the same note. */
export function readNote(note: string): NoteLine[] {
  const counts = new Map<string, number>();
  return linesOf(note).map((text) => {
    const count = (counts.get(text) ?? 0) + 1;
    counts.set(text, count);
    return { id: hashOf(text) + READ + count, text };
  });
}

const newLine = (text: string): NoteLine => ({
  id: hashOf(text) + WRITTEN + Guid.create().slice(0, 8),
  text,
});

/** Is added to the identifier of a line that was moved. */
const MOVED = "'";

/** How many characters two lines have in common at their beginnings and ends. */
function likeness(line: string, other: string): number {
  const { start, ends } = differenceOf([...line], [...other]);
  return start + line.length - ends[0];
}

/** Returns for each inserted line the index of the removed line that it replaces: of several possible ones, the most similar. */
function replacedBy(removed: readonly string[], inserted: readonly string[]): number[] {
  let next = 0;
  return inserted.map((line, i) => {
    const last = removed.length - inserted.length + i;
    if (last <= next) return Math.min(next++, removed.length - 1);
    const choice = removed.slice(next, last + 1).map((old) => likeness(old, line));
    const place = next + choice.indexOf(Math.max(...choice));
    next = place + 1;
    return place;
  });
}

/** Updates the lines after a user has changed the note. A new line comes after the one that it replaces. */
export function changeLines(lines: readonly NoteLine[], note: string): NoteLine[] {
  const before = lines.filter(isPresent);
  const changes = diff(textsOf(before), linesOf(note));
  const gone = new Set(changes.flatMap(({ index, remove }) => before.slice(index, index + remove.length)));
  const origins = new Map(Array.from(gone, ({ id, text }) => [text, id]));
  const below = new Map<NoteLine | undefined, NoteLine[]>([undefined, ...before].map((line) => [line, []]));
  for (const { index, remove, insert } of changes) {
    const places = replacedBy(remove, insert);
    for (const [i, text] of insert.entries()) {
      const origin = origins.get(text);
      origins.delete(text);
      const above = before[index + (places[i] ?? -1)];
      below.get(above)?.push(origin ? { id: origin + MOVED, text } : newLine(text));
    }
  }
  const after = lines.flatMap((line) => [
    gone.has(line) ? { id: line.id } : line,
    ...(below.get(line) ?? []),
  ]);
  return [...(below.get(undefined) ?? []), ...after];
}

/** Lines that one user has written and the other only read have two identifiers. Returns `lines` with those from `others`. */
function namedAlike(lines: readonly NoteLine[], others: readonly NoteLine[]): NoteLine[] {
  const [own, theirs] = [byId(lines), byId(others)];
  const names = new Map<string, string[]>();
  for (const { id } of others) {
    const prefix = id.slice(0, HASH_LENGTH + 1);
    if (!own.has(id)) names.set(prefix, [...(names.get(prefix) ?? []), id]);
  }
  return lines.map((line) => {
    const hash = line.id.slice(0, HASH_LENGTH);
    const otherPrefix = hash + (line.id[HASH_LENGTH] === READ ? WRITTEN : READ);
    return theirs.has(line.id) ? line : { ...line, id: names.get(otherPrefix)?.shift() ?? line.id };
  });
}

/** The lines that only one user has, by the identifier of the last line above them that both have; '' at the top. */
function newBelow(
  lines: readonly NoteLine[],
  others: ReadonlyMap<string, NoteLine>,
): Map<string, NoteLine[]> {
  let news: NoteLine[] = [];
  const below = new Map([['', news]]);
  // A moved line is dropped if the other user has changed or removed the original.
  const isOutdated = ({ id }: NoteLine) => {
    const origin = id.endsWith(MOVED) && others.get(id.slice(0, -1));
    return origin && !isPresent(origin);
  };
  for (const line of lines) {
    if (others.has(line.id)) {
      news = [];
      below.set(line.id, news);
    } else news.push(isOutdated(line) ? { id: line.id } : line);
  }
  return below;
}

/** Leaves out the first lines if the other user has written the same ones. */
function withoutSameStart(lines: readonly NoteLine[], others: readonly NoteLine[]): NoteLine[] {
  const same = differenceOf(textsOf(lines), textsOf(others)).start;
  const twins = new Set(lines.filter(isPresent).slice(0, same));
  return lines.filter((line) => !twins.has(line));
}

/** Joins the new lines of both users below the same line. Deeper ones come first, so that they stay in their list. */
function joinNewLines(...newLines: readonly (readonly NoteLine[])[]): NoteLine[] {
  const placed = newLines.flatMap((lines) => {
    let outermost = Number.MAX_VALUE;
    return lines.map((line) => {
      if (line.text !== undefined) outermost = Math.min(outermost, depthOf(line.text));
      return { line, outermost };
    });
  });
  return placed.sort((a, b) => b.outermost - a.outermost).map(({ line }) => line);
}

const CELL = /(?=<t[dh]\b)/i;
/** Most combinations of cells that are tried: enough for eight cells that differ. */
const MAX_COMBINATIONS = 256;

/** Merges a row in which both have changed different cells. The hash of the old row tells which combination of cells it had. */
function joinCells(hash: string, mine: string, theirs: string): string | undefined {
  const [cells, others] = [mine.split(CELL), theirs.split(CELL)];
  if (cells.length !== others.length) return undefined;
  let combinations = [{ before: '', both: '' }];
  for (const [place, cell] of cells.entries()) {
    const other = others[place] ?? '';
    combinations = combinations.flatMap(({ before, both }) => [
      { before: before + cell, both: both + other },
      ...(cell === other ? [] : [{ before: before + other, both: both + cell }]),
    ]);
    if (combinations.length > MAX_COMBINATIONS) return undefined;
  }
  return combinations.find(({ before }) => hashOf(before) === hash)?.both;
}

/** The merged row, and the other new lines below it. Undefined if both have changed the same cell. */
function joinRow(id: string, mine: readonly NoteLine[], theirs: readonly NoteLine[]): NoteLine[] | undefined {
  const [row, other] = [mine.find(isPresent), theirs.find(isPresent)];
  const both = joinCells(id.slice(0, HASH_LENGTH), row?.text ?? '', other?.text ?? '');
  if (!row || !other || !both) return undefined;
  const news = joinNewLines(
    mine.filter((line) => line !== row),
    theirs.filter((line) => line !== other),
  );
  // The pages of both users do this, so the identifier must only depend on the text.
  return [{ id: row.id }, { id: other.id }, { id: hashOf(both) + WRITTEN, text: both }, ...news];
}

/** Called with both versions of a line that two users have changed, as the note then has it twice. */
export type OnLineConflict = (versions: readonly string[]) => void;

export function mergeLines(
  mine: readonly NoteLine[],
  written: readonly NoteLine[],
  onLineConflict?: OnLineConflict,
): NoteLine[] {
  const theirs = namedAlike(written, mine);
  const [own, others] = [byId(mine), byId(theirs)];
  const theirNews = newBelow(theirs, own);
  return Array.from(newBelow(mine, others)).flatMap(([id, news]) => {
    const more = withoutSameStart(theirNews.get(id) ?? [], news);
    const [text, other] = [own.get(id)?.text, others.get(id)?.text];
    if (id && !text && !other && news.some(isPresent) && more.some(isPresent)) {
      const row = joinRow(id, news, more);
      if (row) return [{ id }, ...row];
      onLineConflict?.([news, more].flatMap((lines) => lines.find(isPresent)?.text ?? []));
    }
    // A line that replaces another one comes before lines that were added below it.
    const below = text && !other ? joinNewLines(more, news) : joinNewLines(news, more);
    return id ? [{ id, text: text && other }, ...below] : below;
  });
}

/** `before` is the note that both have changed. If it is unknown, all lines of both are kept. */
export function mergeNotes(
  note: string,
  other: string,
  before?: string,
  onLineConflict?: OnLineConflict,
): string {
  if (other === before || other === note) return note;
  if (note === before) return other;
  const read = (text: string) =>
    before === undefined ? readNote(text) : changeLines(readNote(before), text);
  return noteOf(textsOf(mergeLines(read(note), read(other), onLineConflict)));
}
