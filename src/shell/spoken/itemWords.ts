import { isBoundary, isMapItem, isRelationship, isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { siblingsOf } from '../../model/live/placeInTree.ts';
import { IndicatorType } from '../../model/properties/viewEnums.ts';
import type { iconsInWords } from '../../model/records/pictureWords.ts';
import { isShared } from '../../view2d/items/drawNotice.ts';
import { NO_TEXT } from '../../view2d/topicElements.ts';

type Item = Parameters<typeof isTopic>[0];

const INDICATORS: Partial<Record<IndicatorType, string>> = {
  [IndicatorType.link]: 'with links',
  [IndicatorType.note]: 'with notes',
  [IndicatorType.customProperty]: 'with properties',
};

/** A text in one line, short enough to be listened to. */
const inShort = (text: string): string => {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > 60 ? `${line.slice(0, 60)} ...` : line;
};

/** A short name for an item, such as the beginning of its text. */
export function nameOf(item: Item): string {
  if (isTopic(item)) return inShort(item.text.getValue()) || NO_TEXT;
  if (isRelationship(item)) {
    const label = inShort(item.textNode.text.getValue());
    return `Relationship ${label ? `${label}, ` : ''}from ${nameOf(item.ref1)} to ${nameOf(item.ref2)}`;
  }
  if (!isBoundary(item)) return '';
  // A deleted boundary has no topics any more.
  const topics = item.enclosed.map(nameOf).join(', ');
  return topics ? `Boundary around ${topics}` : 'Boundary';
}

function placeOf(topic: Topic): string {
  const { parent, isCentral, isCallout } = topic;
  if (isCentral) return 'central topic';
  const siblings = siblingsOf(topic);
  const kind = isCallout ? 'callout of' : 'under';
  const place = isMapItem(parent) ? `${kind} ${nameOf(parent)}` : 'floating topic';
  return `${place}, ${siblings.indexOf(topic) + 1} of ${siblings.length}`;
}

/** Puts the built-in icons in words. */
export type IconWords = typeof iconsInWords;

function iconsOf({ icons, map }: Topic, inWords: IconWords = () => []): string[] {
  if (icons.length === 0) return [];
  const all = inWords(map.ports.library.getGroupedIcons()).flatMap(({ items }) => items);
  return icons.map(({ id }) => all.find(({ value }) => value === id)?.name ?? 'icon');
}

/** The icons, picture and other marks on a topic, in words. */
function marksOf(topic: Topic, inWords?: IconWords): string[] {
  const { map, isFolded, children, box, lastUser, lastUserAction, showsNotice } = topic;
  // Users know their own changes.
  const isByOthers = showsNotice && isShared() && lastUser !== map.ports.user().name;
  return [
    ...iconsOf(topic, inWords),
    ...(box.getImageRect() ? ['with a picture'] : []),
    ...(isFolded && children.length > 0 ? ['folded'] : []),
    ...box.measures.indicatorKinds.map((kind) => INDICATORS[kind] ?? ''),
    ...(isByOthers ? [`last changed by ${lastUser}: ${lastUserAction}`] : []),
  ];
}

/** "Soil, under Garden, 1 of 3". Without the words for icons, each is an "icon". */
export function selectionWords({ selectedItems, lastSelected }: MindMap, inWords?: IconWords): string {
  if (!lastSelected) return 'Nothing selected';
  const name = isTopic(lastSelected)
    ? [nameOf(lastSelected), placeOf(lastSelected), ...marksOf(lastSelected, inWords)].join(', ')
    : nameOf(lastSelected);
  return selectedItems.length > 1 ? `${selectedItems.length} selected, the last one: ${name}` : name;
}
