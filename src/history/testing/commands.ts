/** The commands that people use on a map, here with random items and values. */
import { Point, Size } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { copySelected, cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { createFloatingTopic, createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { changeTopicStructure, toggleFolded } from '../../model/live/commands/fold.ts';
import { addIcon, removeAllIcons, removeOneIcon } from '../../model/live/commands/icons.ts';
import {
  changeBgImage,
  changeBgImageTransparency,
  changeFgImage,
} from '../../model/live/commands/mapPictures.ts';
import { changeLinks, writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { detachSelectedTopics, reparentInPlace } from '../../model/live/commands/reparent.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import { edit } from '../../model/live/edit.ts';
import { clearSelectedFormats, clearTextFormating } from '../../model/live/formats/clearFormats.ts';
import * as formats from '../../model/live/formats/formats.ts';
import * as mapFormats from '../../model/live/formats/mapFormats.ts';
import { changeMapStyle } from '../../model/live/formats/mapStyle.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { CustomProperty, CustomPropertyList } from '../../model/live/items/customProperties.ts';
import { clearSlides, recordSlide } from '../../model/live/items/presentations.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { passSiblings } from '../../model/live/placement/passSiblings.ts';
import { updateSiblingOrder } from '../../model/live/placement/siblingOrder.ts';
import { selectionAdd, selectionRemove } from '../../model/live/selection.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { pictureLibraries } from '../../model/properties/library/libraries.ts';
import { MoveType } from '../../model/properties/viewEnums.ts';
import type { SeededRandom } from './draw.ts';
import type { MapWithHistory } from './openWithHistory.ts';

export type Command = (opened: MapWithHistory, draw: SeededRandom) => void;

/** Topics are listed twice, so that they are chosen more often. */
const itemsOf = ({ topics, relationships, boundaries }: MindMap): MapItem[] => [
  ...topics,
  ...topics,
  ...relationships,
  ...boundaries,
];

/** A new selection of one to three items. */
function selectSome(map: MindMap, draw: SeededRandom): void {
  for (const item of [...map.selectedItems]) selectionRemove(map, item);
  for (let i = draw.below(3); i >= 0; i--) {
    const item = draw.oneOf(itemsOf(map));
    if (item && !item.isSelected) selectionAdd(map, item);
  }
}

const onSelection =
  (work: (map: MindMap, draw: SeededRandom) => void): Command =>
  ({ map }, draw) => {
    selectSome(map, draw);
    work(map, draw);
  };

const onTopic =
  (work: (topic: MindMap['topics'][number], draw: SeededRandom) => void): Command =>
  ({ map }, draw) => {
    const topic = draw.oneOf(map.topics);
    if (topic) work(topic, draw);
  };

const onProperty = (
  work: (properties: CustomPropertyList, property: CustomProperty, draw: SeededRandom) => void,
): Command =>
  onTopic((topic, draw) => {
    const property = draw.oneOf(topic.customProperties);
    if (property) work(topic.propertyList, property, draw);
  });

const { ovglobal_IconsLibrary, ovglobal_ImagesLibrary, ovglobal_BackgroundImagesLibrary } =
  pictureLibraries();
const idsOf = (pictures: readonly { guid: string }[]) =>
  pictures.slice(0, 3).map(({ guid }) => Guid.from(guid));
/** Three icons of one marker, of which a topic shows only one, and three without a marker. */
const ICONS = [
  ...(ovglobal_IconsLibrary.iconMarkers?.[0]?.iconIds.slice(0, 3) ?? []).map(Guid.from),
  ...idsOf(ovglobal_IconsLibrary.icons.toReversed()),
];
const IMAGES = [Guid.empty, ...idsOf(ovglobal_ImagesLibrary.images)];
const BACKGROUNDS = [Guid.empty, ...idsOf(ovglobal_BackgroundImagesLibrary.images)];
const COLORS = ['0xff0000', '0x00ff00', '0x0000ff80'];

export const COMMANDS: Readonly<Record<string, Command>> = {
  createTopic: onSelection((map, draw) => createTopicForUser(map, draw.below(3) + 1)),
  createFloating: ({ map }, draw) =>
    createFloatingTopic(map, new Point(draw.below(1000) - 500, draw.below(1000) - 500)),
  createRelation: ({ map }, draw) =>
    createRelationship(map, draw.oneOf(itemsOf(map)), draw.oneOf(itemsOf(map))),
  createBoundary: onTopic((topic) => createBoundary(topic.map, [topic])),
  createSharedBoundary: onTopic((topic, draw) =>
    createBoundary(topic.map, topic.children.slice(draw.below(topic.children.length))),
  ),
  delete: onSelection((map) => deleteSelected(map)),
  cut: onSelection(cutSelected),
  copy: onSelection(copySelected),
  paste: onSelection(paste),
  fold: onTopic(toggleFolded),
  layout: onTopic((topic, draw) => changeTopicStructure(topic, draw.below(12))),
  detach: onSelection(detachSelectedTopics),
  reparent: onTopic((topic, draw) => {
    const parent = draw.oneOf(topic.map.topics);
    if (parent) reparentInPlace(topic, parent);
  }),
  passSiblings: onSelection((map, draw) => void passSiblings(map, draw.below(2) ? 'up' : 'down')),
  text: onTopic((topic, draw) => changeText(topic, 'text '.repeat(draw.below(4)))),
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
  fontSize: onSelection((map, draw) => formats.fontCommands.changeFontSize(map, 8 + draw.below(40))),
  fontBold: onSelection((map, draw) => formats.fontCommands.changeFontBold(map, draw.below(2) === 1)),
  links: onSelection((map, draw) => changeLinks(map, draw.oneOf(['', 'http://example.org']))),
  iconPosition: onSelection((map, draw) => formats.changeIconPosition(map, draw.oneOf([undefined, 1, 2]))),
  notes: onSelection((map, draw) => writeNote(map, `<p>${draw.below(5)}</p>`)),
  clearFormats: onSelection(clearSelectedFormats),
  clearTextFormats: onSelection(clearTextFormating),

  addIcon: onSelection((map, draw) => addIcon(map, draw.oneOf(ICONS) ?? Guid.empty)),
  removeOneIcon: onSelection(removeOneIcon),
  removeAllIcons: onSelection(removeAllIcons),
  topicImage: onSelection((map, draw) => changeTopicImage(map, draw.oneOf(IMAGES) ?? Guid.empty)),
  imageSize: onSelection((map, draw) => formats.changeImageSize(map, new Size(50 + draw.below(100), 80))),

  mapStyle: ({ map }, draw) => changeMapStyle(map, draw.below(28)),
  bgColor: ({ map }, draw) => mapFormats.changeBgColor(map, draw.oneOf(COLORS)),
  rainbow: ({ map }, draw) => mapFormats.changeHasRainbowStyle(map, draw.below(2) === 1),
  bgPlacement: ({ map }, draw) => mapFormats.changeBgImagePlacement(map, draw.below(9)),
  fgTransform: ({ map }, draw) => mapFormats.changeFgImageTransform(map, draw.below(5)),
  bgIsTransformable: ({ map }, draw) => mapFormats.changeBgIsTransformable(map, draw.below(2) === 1),
  bgTransparency: ({ map }, draw) => changeBgImageTransparency(map, draw.below(101)),
  bgImage: ({ map }, draw) => changeBgImage(map, draw.oneOf(BACKGROUNDS) ?? Guid.empty),
  fgImage: ({ map }, draw) => changeFgImage(map, draw.oneOf(IMAGES) ?? Guid.empty),
  recordSlide: ({ map }) => recordSlide(map),
  removeSlides: ({ map }) => clearSlides(map),

  createProperty: onTopic((topic, draw) => topic.propertyList.create(`name ${draw.below(9)}`)),
  deleteProperty: onProperty((properties, { id }) => properties.remove(id)),
  renameProperty: onProperty((properties, { id }, draw) =>
    properties.changeName(id, `name ${draw.below(9)}`),
  ),
  changeProperty: onProperty((properties, { id }, draw) =>
    properties.changeValue(id, `value ${draw.below(9)}`),
  ),
  moveProperty: onProperty((properties, { id }, draw) => properties.movePosition(id, draw.below(2) === 1)),

  // The results of drags.
  move: onTopic((topic, draw) => moveTopics([topic], EditKind.method_Switch_Topic_Position, draw)),
  moveSeveral: onTopic((topic, draw) =>
    moveTopics([topic, ...topic.children], EditKind.method_Switch_Selected_Position, draw),
  ),
  moveControlPoint: ({ map }, draw) => {
    const relationship = draw.oneOf(map.relationships);
    if (relationship) moveControlPoint(relationship, draw);
  },
};

const PLACE = 400;

/** Moves each topic alone, to a random place. */
function moveTopics(topics: readonly Topic[], kind: EditKind, draw: SeededRandom): void {
  const [first] = topics;
  if (!first) return;
  edit(first.map, kind, (step) => {
    for (const topic of topics) {
      const before = topic.box.center;
      topic.box.setCenter(new Point(draw.below(PLACE), draw.below(PLACE)));
      const values = [before, String(MoveType.topicOnly), topic.box.center];
      step.addMethod(topic, values, EditKind.method_Switch_Topic_Position);
    }
    updateSiblingOrder(topics);
  });
}

function moveControlPoint(relationship: Relationship, draw: SeededRandom): void {
  const kind = EditKind.property_Change_Relation_ControlPoint1;
  const cell = relationship.control1polar;
  edit(relationship.map, kind, (step) => {
    const before = { oldValue: cell.getValue(), oldIsAuto: cell.isAutomatic() };
    relationship.setControlPoint(1, new Point(draw.below(PLACE), draw.below(PLACE)));
    relationship.setControlPointAutomatic(1, false);
    const after = { value: cell.getValue(), isAuto: false };
    step.addProperty(relationship, { kind, propertyType: cell.field.code, ...before, ...after });
  });
}
