import type { MapRecord } from '../../records/mapDocument.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { fakePorts } from './openTestMap.ts';
import { mapOf } from './outline.ts';

/**
 * A map in a built-in style where nothing is formatted: topics at three depths, a boundary around the main ones, and
 * two relationships, of which the second has no label.
 */
export function styledMap(): MapRecord {
  const boundary = { guid: idOf('boundary'), parents: [idOf('A'), idOf('B')] };
  const map = mapOf('C\n  A\n    A1\n      A11\n  B\n  (callout)\nF\n  F1', {
    mapStyles: fakePorts().ports.styles.startStyle(),
    boundaries: [boundary],
    relationships: [
      { guid: idOf('labelled'), ref1Id: idOf('A1'), ref2Id: idOf('F1'), textNode: { text: 'label' } },
      { guid: idOf('plain'), ref1Id: idOf('B'), ref2Id: idOf('F') },
    ],
  });
  for (const topic of map.topics) {
    if (topic.guid && boundary.parents.includes(topic.guid)) topic.boundaryIds = [boundary.guid];
  }
  return map;
}
