import { PropertyId } from '../../properties/edits.ts';
import { isRelationship, isTopic, type MapObject } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { allItems } from '../walks.ts';

const {
  property_Change_Topic_lineColor: LINE_COLOR,
  property_Change_Topic_tieWidth: TIE_WIDTH,
  property_Change_Relation_relationshipShape: RELATIONSHIP_SHAPE,
  property_Change_Map_hasRainbowStyle: HAS_RAINBOW,
} = PropertyId;

/** Properties that subtopics take from their parent. They also depend on whether the parent's value is automatic. */
const INHERITED: Readonly<Record<number, 'lineColor' | 'tieWidth'>> = {
  [LINE_COLOR]: 'lineColor',
  [TIE_WIDTH]: 'tieWidth',
};

/** Computes anew what is automatic and depends on a changed property of an item. The property itself stays. */
export function updateDependentValues(item: MapObject, id: number): void {
  const inherited = INHERITED[id];
  if (isTopic(item) && inherited) updateInheritedBelow(item, inherited);
  if (isRelationship(item) && id === RELATIONSHIP_SHAPE) item.refreshAutomaticControlPoints();
  // On a rainbow map subtopics take their colour from their branch, and floating topics have ties like the central one.
  if (item.map && id === HAS_RAINBOW) {
    for (const topic of allItems(item.map).filter(isTopic)) {
      topic.lineColor.recompute();
      topic.tieShape.recompute();
    }
  }
}

/** A subtopic with a value of its own hands that down, so nothing changes below it. */
function updateInheritedBelow(topic: Topic, name: 'lineColor' | 'tieWidth'): void {
  const waiting = [...topic.children];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (!next[name].isAutomatic()) continue;
    next[name].recompute();
    for (const child of next.children) waiting.push(child);
  }
}
