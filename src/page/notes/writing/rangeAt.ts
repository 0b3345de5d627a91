/** A place in a text that also holds in a copy of it: the way there from outside, child by child, and the offset. */
export type CursorPlace = readonly number[];

/** Others may have changed the copy: then it is as near as can be. */
export function rangeAt(text: Node, place: CursorPlace): Range {
  let node = text;
  for (const child of place.slice(0, -1)) node = node.childNodes[child] ?? node;
  const range = document.createRange();
  const end = node instanceof Text ? node.length : node.childNodes.length;
  range.setStart(node, Math.min(place.at(-1) ?? end, end));
  return range;
}
