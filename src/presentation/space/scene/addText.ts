import type { Topic } from '../../../model/live/items/topic.ts';
import { runTextRunner } from '../../../view2d/items/drawTopicText.ts';
import { type Face, faceOf } from '../letters/faces.ts';
import type { SetLine, Typesetter } from '../letters/typesetter.ts';
import { LABEL, RELIEF } from './depths.ts';
import type { SceneParts } from './description.ts';
import { paintOf } from './drawnFigures.ts';
import type { TopicSurface } from './topicSurface.ts';

export interface Lettering extends Pick<Typesetter, 'set'> {
  /** The distance from the top of a row to its baseline. `font` is written as in CSS. */
  baselineOf(font: string): number;
}

interface Row {
  readonly text: string;
  /** On the map. */
  readonly width: number;
  /** Offsets from where the text starts. */
  readonly left: number;
  readonly top: number;
  /** Undefined where the fonts lack a character. The row then becomes a label. */
  readonly line: SetLine | undefined;
}

/** Adds the text of a topic, each line where it is on the map. On surfaces seen from behind, left and right change places. */
export function addText(
  scene: SceneParts,
  topic: Topic,
  surfaces: readonly TopicSurface[],
  lettering: Lettering,
): void {
  const { font, lineHeight } = topic.box.measures;
  const face = faceOf(topic.shownFont);
  const rows: Row[] = [];
  const { start } = runTextRunner(topic, (offset, text, width) => {
    if (text.trim() === '') return;
    rows.push({ text, width, left: offset.x, top: offset.y - lineHeight, line: lettering.set(text, face) });
  });
  const paint = paintOf(topic.shownFontColor);
  const size = sizeOf(rows);
  const baseline = lettering.baselineOf(font);
  const leftmost = Math.min(...rows.map(({ left }) => left));
  const rightmost = Math.max(...rows.map(({ left, width }) => left + width));
  for (const { seenFrom, before } of surfaces) {
    const place = (x: number) => start.x + (seenFrom === 'front' ? x : leftmost + rightmost - x);
    for (const { text, width, left, top, line } of rows) {
      const y = -(start.y + top);
      const letter = { seenFrom, y: y - baseline, z: before(-RELIEF / 2), size, paint };
      for (const { glyph, x } of line?.letters ?? []) {
        scene.letters.push({ ...letter, glyph, x: place(left + size * x) });
      }
      if (line) continue;
      const middle = { x: place(left + width / 2), y: y - lineHeight / 2, z: before(LABEL) };
      scene.labels.push({ seenFrom, text, font, paint, ...middle, width, height: lineHeight });
    }
  }
}

/** The font size at which the widest line is as wide as the widest one on the map. */
function sizeOf(rows: readonly Row[]): number {
  const set = rows.filter(({ line }) => line);
  const width = Math.max(0, ...set.map(({ line }) => line?.width ?? 0));
  return width > 0 ? Math.max(...set.map((row) => row.width)) / width : 0;
}

/** All lines of text on these topics, with the font of each. */
export function* textsOf(topics: readonly Topic[]): Iterable<readonly [text: string, face: Face]> {
  for (const topic of topics) {
    const face = faceOf(topic.shownFont);
    for (const { text } of topic.box.measures.lines) if (text) yield [text, face];
  }
}
