/** What has to stay when something is written on an item. */
import type { GuidD } from '../../foundation/guid.ts';
import { isTopic, type MapItem } from '../../model/live/item.ts';
import type { PRelationship } from '../../model/live/items/relationship.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { hangsOn } from '../../model/live/walks.ts';
import { TRItemTypeEnum } from '../../model/properties/editEnums.ts';
import { relationshipSchema } from '../../model/records/lineRecords.ts';
import { readStored } from '../readStored.ts';
import type { SharedValue, SharedValues } from './values.ts';
import { lastWordsOn } from './words.ts';

/** The items themselves, and what lines cannot be without. Topics can float. */
export function neededFor(items: Iterable<MapItem>): Set<MapItem> {
  const needed = new Set(items);
  // A set goes on to what is added while it is gone through.
  for (const item of needed) if (!isTopic(item)) for (const end of hangsOn(item)) needed.add(end);
  return needed;
}

/** Lines with words of this page, of which others have deleted an end alone: they may not know of them. */
export function linesCutOff(map: PMapDocument, values: SharedValues, page: string): PRelationship[] {
  return map.relationships
    .filter(({ guID }) => lastWordsOn(values, guID)?.page === page && !values.isDeleted(guID))
    .filter((line) => [...neededFor([line])].some(({ guID }) => values.isDeleted(guID)));
}

/** The ends of a line, as it was made; none of other items. */
export function endsOf({ itemType, text }: Pick<SharedValue, 'itemType' | 'text'>): GuidD[] {
  const line = itemType === TRItemTypeEnum.relation ? readStored(relationshipSchema, text) : undefined;
  return [line?.ref1Id, line?.ref2Id].filter((end) => end !== undefined);
}
