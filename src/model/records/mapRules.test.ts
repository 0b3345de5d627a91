import { describe, expect, it } from 'vitest';
import { LayoutType, TopicType } from '../properties/enums.ts';
import { loadOrder } from './loadOrder.ts';
import { mapSchema } from './mapDocument.ts';
import {
  addHiddenCentral,
  determineMapLayout,
  fixBadValuesFromDesktop,
  needsBalanceLayout,
} from './mapRules.ts';
import { newRecord } from './schema.ts';
import { idOf } from './testing/fullMap.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';

const topic = (values: Partial<TopicRecord>) => newRecord(topicSchema, values);
const { freeLayoutType, mapLayout, orgLayout } = LayoutType;

describe('a map', () => {
  const central = topic({ guid: idOf('C'), topicType: TopicType.centralElement });
  const floating = topic({ guid: idOf('F'), topicType: TopicType.floatingElement });
  const loaded = (map: Parameters<typeof loadOrder>[0]) =>
    loadOrder(map).items.map(({ record }) => record.guid);

  it('is stored with a hidden central topic when it has none, and loads without it', () => {
    const map = addHiddenCentral(newRecord(mapSchema, { topics: [floating] }));
    expect(map.topics[0]).toMatchObject({
      topicType: 1,
      layout: 11,
      visible: false,
      message: 'hasCentral = false',
    });
    expect(map.hasCentral).toBe(false);
    expect(loaded(map)).toEqual([floating.guid]);
    expect(addHiddenCentral(newRecord(mapSchema)).topics).toHaveLength(1);
  });

  it('keeps a central topic that it got after it was loaded without one', () => {
    const map = addHiddenCentral(newRecord(mapSchema, { hasCentral: false, topics: [central, floating] }));
    expect(loaded(map)).toEqual([central.guid, floating.guid]);
  });

  it('takes its layout from the first topic, then from the style of central topics', () => {
    const map = newRecord(mapSchema, { layout: mapLayout });
    const styled = (layout?: LayoutType) => ({
      ...map,
      mapStyles: { topicStyles: [{ topicType: TopicType.centralElement, layout }] },
    });
    expect(determineMapLayout(map, undefined)).toBe(mapLayout);
    expect(determineMapLayout(styled(), topic({ layout: orgLayout }))).toBe(orgLayout);
    expect(determineMapLayout(styled(orgLayout), central)).toBe(orgLayout);
    expect(determineMapLayout(styled(), central)).toBe(LayoutType.noMapLayout);
    expect(determineMapLayout(map, central)).toBe(freeLayoutType);
    expect(needsBalanceLayout(central, mapLayout)).toBe(true);
    expect(needsBalanceLayout(topic({ layout: freeLayoutType }), mapLayout)).toBe(false);
  });

  it('starts its foreground afresh when nobody knows the stored values', () => {
    const fixed = (fgimageTransparency: number, fgImageTransform: number) => {
      const map = fixBadValuesFromDesktop(newRecord(mapSchema, { fgimageTransparency, fgImageTransform }));
      return [map.fgimageTransparency, map.fgImageTransform];
    };
    expect([fixed(150, 5), fixed(100, 4), fixed(-1, 0)]).toEqual([
      [0, 0],
      [100, 4],
      [-1, 0],
    ]);
  });
});
