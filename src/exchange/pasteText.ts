/** Text of other programs on the map: its lines become topics, hung on each other as the outline says. */
import { Point } from '../foundation/point.ts';
import { group } from '../model/live/edit.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { getLastPlace } from '../model/live/overlays.ts';
import { TRMainNameEnum } from '../model/properties/edits.ts';
import { ImportingContext } from './importingContext.ts';
import { type Idea, readOutline } from './outline.ts';
import { placeOutline } from './outlinePlaces.ts';

const IS_LINK = /^(https?|ftp|file):\/\//i;

/** Text processors hand on a list with the marks of its items; some tell its levels by these alone. */
const LIST_MARK = /^([ \t]*)([•◦▪‣●○■]|o(?=\t))[ \t]+/gm;
const MARKS_BY_LEVEL = ['•', 'o', '▪'];

/** Signs that are also typed by hand, and may belong to the text. */
const TYPED_MARK = /^([ \t]*)(?:[-*–]|(\d{1,3})[.)])[ \t]+/gm;

/** Several lines begin so, and no number is left out from 1 on: "3. May" is a day. */
function isList(text: string): boolean {
  const marks = [...text.matchAll(TYPED_MARK)];
  const numbers = marks.flatMap(([, , number]) => (number ? [Number(number)] : []));
  const known = new Set([0, ...numbers]);
  return marks.length > 1 && numbers.every((number) => known.has(number - 1));
}

function withoutListMarks(text: string): string {
  const levels = (_: string, indent: string, mark: string) =>
    indent || '\t'.repeat(Math.max(0, MARKS_BY_LEVEL.indexOf(mark)));
  const plain = text.replace(LIST_MARK, levels);
  return isList(plain) ? plain.replace(TYPED_MARK, '$1') : plain;
}

/** The left top corner of a new topic, from the place that the user touched last. */
const CORNER = new Point(-50, -20);

/** Hangs the outline on the selected topic, or puts it where the user touched the map last. An address becomes a link. */
export function pasteText(map: PMapDocument, text: string): void {
  const ideas = readOutline(withoutListMarks(text));
  const [first] = ideas;
  if (!first) return;
  if (ideas.length === 1 && IS_LINK.test(first.text)) pasteLink(map, first.text);
  else addOutline(map, ideas);
}

function pasteLink(map: PMapDocument, address: string): void {
  group(map, () => {
    const host = map.lastSelectedTopic;
    const context = new ImportingContext(map).with(host);
    if (!host) context.floating();
    context.addLink(address);
    if (!host) context.freePosition(getLastPlace(map).plus(CORNER));
  });
}

/** Takes ideas that each come after their parent, and answers their topics. */
export function addOutline(map: PMapDocument, ideas: readonly Idea[]): PTopic[] {
  const addAll = () => {
    const host = map.lastSelectedTopic;
    const context = new ImportingContext(map);
    const topics = context.tree(ideas, host);
    const first = ideas.flatMap((idea) => (idea.parent ? [] : (topics.get(idea) ?? [])));
    context.positions(placeOutline(map, first, host));
    return [...topics.values()];
  };
  return group(map, addAll, TRMainNameEnum.method_Create_CopyPaste);
}
