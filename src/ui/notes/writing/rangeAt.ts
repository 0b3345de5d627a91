/** A place in a text that is also valid in a copy of it: the index of each child on the way there, and then the offset. */
export type CursorPlace = readonly number[];

/** If the text has changed, returns the nearest place that exists. */
export function rangeAt(text: Node, place: CursorPlace): Range {
  let node = text;
  for (const child of place.slice(0, -1)) node = node.childNodes[child] ?? node;
  const range = document.createRange();
  const end = node instanceof Text ? node.length : node.childNodes.length;
  range.setStart(node, Math.min(place.at(-1) ?? end, end));
  return range;
}
