/*
 * These tests guard the built-in map styles as stored records. One set works out the colour behind
 * each text and line and demands enough contrast with it, and the last test pins the order of
 * styles, the topic levels and the identifiers. The checks collect offenders into a list and
 * compare it with an empty one, so a failure names the style at fault.
 */
import { expect, test } from 'vitest';
import { multiplyAlpha } from '../../../foundation/colors/colors.ts';
import { blendOver, contrast, READABLE, rgbOf } from '../../../foundation/colors/contrast.ts';
import { Guid } from '../../../foundation/guid.ts';
import { readableGrey } from '../defaults.ts';
import { TopicType } from '../enums.ts';
import { styleLibrary } from './builtInStyles.ts';
import type { StoredMapStyle } from './styleForm.ts';

const { mapStyles } = styleLibrary();
const CLEAR = '0xffffff00';

/** Every text of a style on what lies behind it: the map, a boundary around any of its topics, and its own fill. */
function* textsOf(style: StoredMapStyle) {
  const ground = rgbOf(style.bgColor ?? '');
  // The first entry is the case without a boundary. The others use each topic's fill at 0.3 of its
  // alpha, so a style with five topic looks gives six backgrounds to test per text.
  const boundaries = [
    CLEAR,
    ...style.topicStyles.map((topic) => multiplyAlpha(topic.fillColor ?? CLEAR, 0.3)),
  ];
  for (const topic of style.topicStyles) {
    for (const boundary of boundaries) {
      // The order of layers matters: the boundary is blended over the map first, then the topic's
      // fill over that result. A topic without a fill lets the boundary show through.
      const behind = blendOver(topic.fillColor ?? CLEAR, blendOver(boundary, ground));
      yield {
        where: `${style.name}: ${topic.text}, type ${topic.topicType} level ${topic.level}, in ${boundary}`,
        ratio: contrast(rgbOf(topic.fontColor ?? ''), behind),
      };
    }
  }
}

test('every text of every style is readable', () => {
  const hard = mapStyles.flatMap((style) => [...textsOf(style)].filter(({ ratio }) => ratio < READABLE));
  expect(hard).toEqual([]);
});

test('labels of relationships are readable on the map', () => {
  const hard = mapStyles.filter(
    ({ bgColor = '' }) => contrast(rgbOf(readableGrey(bgColor)), rgbOf(bgColor)) < 4.5,
  );
  expect(hard.map(({ name }) => name)).toEqual([]);
});

test('lines show on the map', () => {
  // Topics without a line colour of their own are skipped.
  const faint = mapStyles.flatMap((style) =>
    style.topicStyles
      .filter(({ lineColor }) => lineColor && contrast(rgbOf(lineColor), rgbOf(style.bgColor ?? '')) < 1.5)
      .map((topic) => `${style.name}: ${topic.text} ${topic.lineColor}`),
  );
  expect(faint).toEqual([]);
});

test('each branch has its entries without gaps, under identifiers of their own', () => {
  // Positions count here: moving a style or inserting one before these two breaks the test.
  expect(mapStyles[26]?.guid).toBe(styleLibrary().defaultStyleId);
  expect(mapStyles[27]?.name).toBe('Organic Mind Map');
  const ids: unknown[] = [];
  for (const { name, guid, topicStyles, boundaryStyle, relationshipStyle } of mapStyles) {
    // The order of these pushes feeds the hash below, so reordering them changes it even when
    // every identifier stays the same.
    ids.push(guid, boundaryStyle.guid, relationshipStyle.guid, ...topicStyles.map((topic) => topic.guid));
    const levels = (type: TopicType) =>
      topicStyles.filter((topic) => topic.topicType === type).map((topic) => topic.level);
    // Further levels may follow, but a central branch with only two looks would give [0, 1] and
    // fail.
    expect(levels(TopicType.centralElement).slice(0, 3), name).toEqual([0, 1, 2]);
    expect(levels(TopicType.calloutElement).slice(0, 2), name).toEqual([0, 1]);
    expect(levels(TopicType.floatingElement).slice(0, 2), name).toEqual([0, 1]);
  }
  expect(new Set(ids).size).toBe(ids.length);
  // Stored maps refer to these identifiers, so they must never change. Only a new style may change this hash.
  expect(Guid.from(ids.join(' '))).toBe('cf2454ea-4cd3-86fe-8dfe-2210518851be');
});
