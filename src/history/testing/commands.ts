/** What people do with a map, on items and with values that are drawn at random. */
import { Point } from '../../foundation/point.ts';
import { clearSelectedFormats, clearTextFormating } from '../../model/live/clearFormats.ts';
import { changeCollapseTopic, changeTopicStructure } from '../../model/live/collapse.ts';
import { copySelected, cutSelected } from '../../model/live/copyTree.ts';
import { createBoundary, createRelation } from '../../model/live/createLines.ts';
import { createFloatingU, createTopicByUser } from '../../model/live/createTopics.ts';
import { deleteSelected } from '../../model/live/deleteSelected.ts';
import { edit } from '../../model/live/edit.ts';
import * as formats from '../../model/live/formats.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { pasteSelected } from '../../model/live/paste.ts';
import { detachSelectedTopics, full_Switch_Topic_Parent } from '../../model/live/reparent.ts';
import { selectionAdd, selectionRemove } from '../../model/live/selection.ts';
import type { Command, Draw } from './randomCommands.ts';

const itemsOf = ({ topics, relationships, boundaries }: PMapDocument): MapItem[] => [
  ...topics,
  ...topics,
  ...relationships,
  ...boundaries,
];

/** A new selection of one to three items. */
function selectSome(map: PMapDocument, draw: Draw): void {
  for (const item of [...map.selectedItems]) selectionRemove(map, item);
  for (let i = draw.below(3); i >= 0; i--) {
    const item = draw.oneOf(itemsOf(map));
    if (item && !item.isSelected) selectionAdd(map, item);
  }
}

const onSelection =
  (work: (map: PMapDocument, draw: Draw) => void): Command =>
  ({ map }, draw) => {
    selectSome(map, draw);
    work(map, draw);
  };

const onTopic =
  (work: (topic: PMapDocument['topics'][number], draw: Draw) => void): Command =>
  ({ map }, draw) => {
    const topic = draw.oneOf(map.topics);
    if (topic) work(topic, draw);
  };

const COLORS = ['0xff0000', '0x00ff00', '0x0000ff80'];

export const COMMANDS: Readonly<Record<string, Command>> = {
  createTopic: onSelection((map, draw) => createTopicByUser(map, draw.below(3) + 1)),
  createFloating: ({ map }, draw) =>
    createFloatingU(map, new Point(draw.below(1000) - 500, draw.below(1000) - 500)),
  createRelation: ({ map }, draw) => createRelation(map, draw.oneOf(itemsOf(map)), draw.oneOf(itemsOf(map))),
  createBoundary: onTopic((topic) => createBoundary(topic.map, [topic])),
  createSharedBoundary: onTopic((topic, draw) =>
    createBoundary(topic.map, topic.children.slice(draw.below(topic.children.length))),
  ),
  delete: onSelection((map) => deleteSelected(map)),
  cut: onSelection(cutSelected),
  copy: onSelection(copySelected),
  paste: onSelection(pasteSelected),
  collapse: onTopic(changeCollapseTopic),
  layout: onTopic((topic, draw) => changeTopicStructure(topic, draw.below(12))),
  detach: onSelection(detachSelectedTopics),
  reparent: onTopic((topic, draw) => {
    const parent = draw.oneOf(topic.map.topics);
    if (parent) full_Switch_Topic_Parent(topic, parent);
  }),
  text: onTopic((topic, draw) =>
    edit(topic.map, 1001, () => topic.text.changeValue(`text ${draw.below(100)}`)),
  ),
  lineColor: onSelection((map, draw) => formats.changeLineColor(map, draw.oneOf(COLORS))),
  fillColor: onSelection((map, draw) => formats.changeFillColor(map, draw.oneOf(COLORS))),
  fontColor: onSelection((map, draw) => formats.changeFontColor(map, draw.oneOf(COLORS))),
  lineWidth: onSelection((map, draw) => formats.changeLineWidth(map, draw.below(9))),
  linePattern: onSelection((map, draw) => formats.changeLinePattern(map, draw.below(5))),
  tieWidth: onSelection((map, draw) => formats.changeTieWidth(map, draw.below(9))),
  tieShape: onSelection((map, draw) => formats.changeTieShape(map, draw.below(6))),
  topicShape: onSelection((map, draw) => formats.changeTopicShape(map, draw.below(20))),
  boundaryShape: onSelection((map, draw) => formats.changeBoundaryShape(map, draw.below(11))),
  relationshipShape: onSelection((map, draw) => formats.changeRelationshipShape(map, draw.below(5))),
  endShape: onSelection((map, draw) => formats.changeRelationshipRef1PointShape(map, draw.below(6))),
  fontSize: onSelection((map, draw) => formats.changeFontSize(map, 8 + draw.below(40))),
  fontBold: onSelection((map, draw) => formats.changeFontBold(map, draw.below(2) === 1)),
  links: onSelection((map, draw) => formats.changeLinks(map, draw.oneOf(['', 'http://example.org']))),
  iconPosition: onSelection((map, draw) => formats.changeIconPosition(map, draw.oneOf([undefined, 1, 2]))),
  notes: onSelection((map, draw) => formats.changeNotes(map, `<p>${draw.below(5)}</p>`)),
  clearFormats: onSelection(clearSelectedFormats),
  clearTextFormats: onSelection(clearTextFormating),
};
