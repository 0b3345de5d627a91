import type { ChangeNotes } from '../changeNotes.ts';
import type { PTopic } from '../items/topic.ts';
import { MARGIN } from './branches.ts';
import { lineBetween } from './lineBetween.ts';
import { Change, Space } from './space.ts';

/** The room that a branch took before it was deleted or hung elsewhere. */
export function branchBefore(root: PTopic, { boxes, lists }: ChangeNotes): Space {
  const before = (list: PTopic[]) => (lists.get(list) ?? list) as readonly PTopic[];
  const spaceOf = (topic: PTopic) =>
    new Space((boxes.get(topic)?.area ?? topic.box.rect).getCopy(), Change.changed, MARGIN.branch);
  const branch = spaceOf(root);
  const spaces = new Map([[root, branch]]);
  const parts: (readonly [Space, Space])[] = [];
  // A map goes on to what is added while it is gone through.
  for (const [topic, space] of spaces) {
    const subtopics = topic.isFolded ? [] : before(topic.children);
    for (const below of [...subtopics, ...before(topic.callouts)]) {
      const part = spaceOf(below);
      if (!below.isCallout) part.add(lineBetween(topic, space.first, part.first));
      spaces.set(below, part);
      parts.push([space, part]);
    }
  }
  for (const [space, part] of parts.reverse()) space.takeIn(part);
  return branch;
}
