/** Opens stored maps and makes new ones. Nothing of it can be undone: the history starts with the first edit. */
import { Point } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { LayoutType, TopicType } from '../../properties/enums.ts';
import { loadOrder } from '../../records/loadOrder.ts';
import { type MapRecord, mapSchema } from '../../records/mapDocument.ts';
import {
  determineMapLayout,
  fixBadValuesFromDesktop,
  isPlacedByThisEditor,
  needsBalanceLayout,
} from '../../records/mapRules.ts';
import { newRecord } from '../../records/schema.ts';
import { topicSchema } from '../../records/topicRecord.ts';
import { loadMapPicture } from '../commands/mapPictures.ts';
import { isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { MindMap } from '../map.ts';
import { arrangeHiddenParts, arrangeWholeMap } from '../placement/oneSidedLayout.ts';
import type { MapPorts } from '../ports.ts';
import { routeRelationships } from '../relationships/routeRelationships.ts';
import { initVisibility } from '../visibility.ts';
import { adjustToFontWidths } from './adjustToFontWidths.ts';
import { createItemFromData } from './itemsFromData.ts';

/** Topics that hang on nothing float; lines whose ends are missing, and boundaries without topics, are left out. */
export function openMap(ports: MapPorts, stored: MapRecord): MindMap {
  const record = fixBadValuesFromDesktop(stored);
  const { items, centralHasPosReal } = loadOrder(record);
  const firstTopic = items.find((item) => item.kind === 'topic')?.record;
  const map = new MindMap(ports, { ...record, layout: determineMapLayout(record, firstTopic) });
  const layout = map.layout.getValue();
  const unplaced: Topic[] = [];
  for (const item of items) {
    const made = createItemFromData(map, item);
    if (!made) continue;
    initVisibility(made);
    if (item.kind === 'topic' && isTopic(made) && !made.parent && needsBalanceLayout(item.record, layout))
      unplaced.push(made);
  }
  adjustToFontWidths(map);
  // If this editor has placed all topics, they stay where they were stored, whatever layout the map names for other programs.
  if (items.some((item) => item.kind === 'topic' && !isPlacedByThisEditor(item.record))) {
    if (layout !== LayoutType.freeLayoutType && !centralHasPosReal) arrangeWholeMap(map);
    else if (ports.settings.balanceTheBalancedImproved) arrangeHiddenParts(map, unplaced);
    else if (layout !== LayoutType.freeLayoutType) arrangeHiddenParts(map);
  }
  routeRelationships(map);
  void loadMapPicture(map.backgroundImage);
  void loadMapPicture(map.foregroundImage);
  return map;
}

/** In the style that the settings name; they also say whether it has a central topic, unless the caller does. */
export function newMap(
  ports: MapPorts,
  name: string,
  hasCentral = ports.settings.defaultMapWithCentral,
): MindMap {
  const layout = LayoutType.freeLayoutType;
  const { centralElement: topicType } = TopicType;
  const central = newRecord(topicSchema, { guid: Guid.create(), topicType, layout });
  const map = openMap(
    ports,
    newRecord(mapSchema, {
      guid: Guid.create(),
      name,
      layout,
      mapStyles: ports.styles.startStyle(),
      topics: hasCentral ? [central] : [],
    }),
  );
  map.central?.box.setCenter(new Point());
  return map;
}
