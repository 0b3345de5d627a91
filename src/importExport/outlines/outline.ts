/** Outlines as plain text: a line for each topic, with a tab for each level. */
import { inOneLine } from '../../model/live/clipboard/copyTree.ts';
import type { MindMap } from '../../model/live/map.ts';
import { branchOf, rootsOf } from '../../model/live/walks.ts';
import { checkAmount } from '../amounts.ts';
import { withoutListMarks } from './listMarks.ts';

/** A line of an outline. */
export interface OutlineItem {
  readonly text: string;
  readonly parent: OutlineItem | undefined;
  /** 0 for an idea without a parent. */
  depth: number;
  /** The index among all ideas, from 0. */
  index: number;
  id: number;
  /** The number of its children. */
  children: number;
}

/** The blanks before a line, then a tab or a bar for each level, then the text. */
const LINE = /^( *)([\t|]*)(.*)$/s;

/** Each idea comes after its parent. Fails with `TooMuch` for more than a map takes. */
export function readOutline(text: string, isFile = false): OutlineItem[] {
  const ideas: OutlineItem[] = [];
  /** The last idea of each level, which may become the parent of the next line. */
  const last: OutlineItem[] = [];
  /** The indentation, in blanks, of the last line and of all lines that it is nested in. */
  const widths: number[] = [];
  // Japanese and Chinese input methods type wide blanks.
  const plain = text.replace(/^[ \u3000]+/gm, (indent) => indent.replaceAll('\u3000', '  '));
  const lines = withoutListMarks(plain, isFile).split(/[\r\n]/);
  for (const line of fromTop(lines.filter((each) => /[^ ]/.test(each)))) {
    const [, { length: blanks } = '', { length: marks } = '', rest = ''] = LINE.exec(line) ?? [];
    while (widths.length > 0 && (widths.at(-1) ?? 0) >= blanks) widths.pop();
    widths.push(blanks);
    // Skipped levels close up. But if an earlier branch has reached the level above, its last idea there becomes the parent.
    const level = Math.min(marks || widths.length - 1, last.length);
    const parent = last[level - 1];
    // Tabs inside the text come from tables, between two cells. The others end lines on slides, and XML has no place for them.
    const idea: OutlineItem = {
      text: rest.replace(/[\t\v\f]+/g, ' ').trim(),
      parent,
      depth: parent ? parent.depth + 1 : 0,
      index: 0,
      id: 0,
      children: 0,
    };
    last[level] = idea;
    ideas.push(idea);
  }
  checkAmount(ideas);
  return numbered(withoutEmptyEnds(ideas));
}

/** Removes the levels that all lines have in common, as when they were copied from the middle of an outline. */
function fromTop(lines: readonly string[]): readonly string[] {
  const [above = ''] = /^[\t|]*/.exec(lines[0] ?? '') ?? [];
  const start = lines.every((line) => line.startsWith(above)) ? above.length : 0;
  return lines.map((line) => line.slice(start));
}

function numbered(ideas: OutlineItem[]): OutlineItem[] {
  for (const [index, idea] of ideas.entries()) {
    idea.index = idea.id = index;
    if (idea.parent) idea.parent.children += 1;
  }
  return ideas;
}

/** Removes ideas without a text that have no children. Those with children come from topics without a text. */
function withoutEmptyEnds(ideas: readonly OutlineItem[]): OutlineItem[] {
  const parents = new Set<OutlineItem | undefined>();
  const stays = (idea: OutlineItem) => {
    if (idea.text === '' && !parents.has(idea)) return false;
    parents.add(idea.parent);
    return true;
  };
  // From last to first, so that the children of an idea are checked before it.
  return ideas.toReversed().filter(stays).reverse();
}

/** Leaves out callouts, relationships and boundaries. */
export function writeOutline(map: MindMap): string {
  const topics = rootsOf(map).flatMap(branchOf);
  return topics.map(({ depth, text }) => `${'\t'.repeat(depth)}${inOneLine(text.getValue())}\r\n`).join('');
}
