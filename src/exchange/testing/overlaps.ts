import type { PMapDocument } from '../../model/live/map.ts';

/** The pairs of visible topics that cover each other, by their texts. */
export function overlaps({ topics }: PMapDocument): string[] {
  const shown = topics.filter(({ isVisible }) => isVisible);
  return shown.flatMap((a, index) =>
    shown
      .slice(index + 1)
      .filter((b) => a.box.rect.isIntersecting(b.box.rect))
      .map((b) => `${a.text.getValue()} and ${b.text.getValue()}`),
  );
}
