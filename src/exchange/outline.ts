/** Outlines as plain text: a line for each topic, with a tab for each level. */
import type { PMapDocument } from '../model/live/map.ts';
import { branchOf, rootsOf } from '../model/live/walks.ts';

/** A line of an outline. */
export interface Idea {
  readonly text: string;
  readonly parent: Idea | undefined;
  readonly children: Idea[];
}

/** Each idea comes after its parent. */
export function readOutline(text: string): Idea[] {
  const ideas: Idea[] = [];
  /** The last idea of each level. A line without one above it hangs on an earlier branch. */
  const last: Idea[] = [];
  for (const line of text.split(/[\r\n]/).map(withoutBlanks)) {
    if (line === '') continue;
    // Lines that skip levels close up.
    const level = Math.min(indentOf(line), last.length);
    const parent = last[level - 1];
    const idea: Idea = { text: line.replaceAll('\t', '').replace(/^\|+/, ''), parent, children: [] };
    parent?.children.push(idea);
    last[level] = idea;
    ideas.push(idea);
  }
  return ideas;
}

/** Tabs stay, since they tell the level. */
function withoutBlanks(line: string): string {
  let [start, end] = [0, line.length];
  while (line[start] === ' ') start += 1;
  while (end > start && line[end - 1] === ' ') end -= 1;
  return line.slice(start, end);
}

const indentOf = (line: string) => /^[\t|]*/.exec(line)?.[0].length ?? 0;

/** Callouts and lines are left out. */
export function writeOutline(map: PMapDocument): string {
  const topics = rootsOf(map).flatMap(branchOf);
  return topics.map(({ level, text }) => `${'\t'.repeat(level)}${text.getValue()}\r\n`).join('');
}
