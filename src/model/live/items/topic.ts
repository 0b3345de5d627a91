import type { Opacity } from '../../../animation/fades.ts';
import { readableOn } from '../../../foundation/colors/contrast.ts';
import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { Guid, newSessionId } from '../../../foundation/guid.ts';
import { cellsOf, setUserValues, userValues } from '../../properties/cell.ts';
import { automaticValue, TOPIC_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import { PropertyId } from '../../properties/edits.ts';
import { LayoutType } from '../../properties/enums.ts';
import type { Field } from '../../properties/fieldKinds.ts';
import { TOPIC_FIELDS } from '../../properties/fields.ts';
import { styleEntryOf } from '../../properties/styleRules.ts';
import { loadPosition, storedPositions } from '../../records/positions.ts';
import { type FontRecord, htmlOfNote, type NoteRecord } from '../../records/smallRecords.ts';
import type { TopicRecord } from '../../records/topicRecord.ts';
import { newOpacities, type TopicParent } from '../item.ts';
import type { MindMap } from '../map.ts';
import { pinIn, pinOut } from '../measures/tiePins.ts';
import { TopicBox } from '../measures/topicBox.ts';
import type { ShownFont } from '../measures/webFont.ts';
import type { Attachment, IconResource, ImageResource } from '../pictures/resources.ts';
import { loadTopicIcon, loadTopicImage } from '../pictures/topicPictures.ts';
import type { Picture } from '../ports.ts';
import { chosenBackgroundOf } from './backgroundColor.ts';
import { type CustomProperty, CustomPropertyList } from './customProperties.ts';
import { removeFrom, unregister } from './lists.ts';
import { NOTICE_MS } from './notices.ts';
import { CHANGES_TEXT_SIZE, clearTextFormats, Font, Note } from './textParts.ts';
import { TopicNode } from './topicNode.ts';
import { attach, leaveParent } from './topicTree.ts';

/** A central topic, subtopic, floating topic or callout. */
export class Topic extends TopicNode implements TopicParent {
  readonly sessionId = newSessionId();
  readonly opacities: Opacity[] = newOpacities();
  readonly extraOpacities: Opacity[] = [null];
  /** The position among its siblings that other programs store. This one keeps it, but goes by the order of the list. */
  index: number;
  /** Its place and measures. */
  readonly box: TopicBox = new TopicBox(this);

  /** The image that the topic shows; its picture may still be on its way. */
  image: ImageResource | null = null;
  /** Copies of those in the map's library. */
  readonly icons: IconResource[] = [];
  /** Shared with the map's list of attachments, not copied. */
  readonly attachments: Attachment[] = [];

  // Most topics have neither a font of their own nor a note or custom properties, so these are made when asked for.
  #storedFont: FontRecord | undefined;
  #storedNote: NoteRecord | undefined;
  #ownFont: Font | undefined;
  #ownNote: Note | undefined;
  #properties: CustomPropertyList | undefined;
  #noticeEnd = Number.NEGATIVE_INFINITY;

  /**
   * A stored topic, or a new one: `new Topic(map, { topicType }, parent)`. It joins the map, under a new identifier
   * unless the record has one, and hangs on the parent.
   */
  constructor(map: MindMap, record: Partial<TopicRecord> = {}, parent: TopicParent | null = null) {
    super(map);
    this.changeNotes?.create(this);
    setUserValues(this, TOPIC_FIELDS, record);
    if (Guid.isEmpty(this.id)) this.guid.setValue(Guid.create());
    this.layout.setValue(LayoutType.freeLayoutType);
    const { font, note, customProperties = [], iconIds = [], attachmentIds = [], _index = 0 } = record;
    this.index = _index;
    this.#storedFont = font;
    if (font && Object.keys(font).some((name) => name !== 'guid')) this.#ownFont = new Font(map, this, font);
    this.#storedNote = note;
    if (note && htmlOfNote(note)) this.#ownNote = new Note(map, this, note);
    if (customProperties.length > 0) this.propertyList.load(customProperties);
    for (const id of attachmentIds) {
      const attachment = map.attachments.findLast((other) => other.id === id);
      if (attachment) this.attachments.push(attachment);
    }

    this.changeNotes?.list(map.topics);
    map.topics.push(this);
    map.topicsById.set(this.id, this);
    attach(this, parent);
    this.box.setPosition(
      loadPosition(record, {
        layout: map.layout.getValue(),
        balanceTheBalancedImproved: map.ports.settings.balanceTheBalancedImproved,
        hangsOnLine: this.hangsOnLine,
      }),
    );
    const image = record.imageId && map.mapImages.imagesById.get(record.imageId);
    if (image) void loadTopicImage(this, image);
    for (const id of iconIds) {
      const icon = map.mapIcons.iconsById.get(id)?.clone();
      if (!icon) continue;
      this.icons.push(icon);
      void loadTopicIcon(this, icon);
    }
  }

  get id(): Guid {
    return this.guid.getValue();
  }

  override get itemType(): ItemType {
    return ItemType.topic;
  }

  toRecord(): TopicRecord {
    this.#storedFont ??= { guid: Guid.create() };
    this.#storedNote ??= { guid: Guid.create(), font: { guid: Guid.create() } };
    const parent = this.hangsOnLine ? this.parent : null;
    // Faster than spreads into a new object, where each copies all members again.
    return Object.assign(
      userValues(this, TOPIC_FIELDS),
      storedPositions(this.box.position, parent?.getAnchor()),
      {
        _level: this.depth,
        _index: this.index,
        refId: this.parent?.id,
        font: this.#ownFont?.toRecord() ?? this.#storedFont,
        note: this.#ownNote?.toRecord() ?? this.#storedNote,
        customProperties: this.customProperties.map((property) => property.toRecord()),
        attachmentIds: this.attachments.map(({ id }) => id),
        boundaryIds: this.boundaries.map(({ id }) => id),
        iconIds: this.icons.map(({ id }) => id),
      },
    );
  }

  /** Everything attached to the topic must have been deleted before. */
  override delete(): void {
    const { map } = this;
    this.changeNotes?.delete(this);
    leaveParent(this);
    this.changeNotes?.list(map.topics);
    removeFrom(map.topics, this);
    unregister<Topic>(map.topicsById, this);
    for (const property of this.customProperties) property.leaveMap();
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(TOPIC_DEFAULTS, this, name, field);
  }

  /** The notice stands beside the topic for a while. */
  override showNotice(word: string | undefined): void {
    super.showNotice(word);
    this.#noticeEnd = this.map.surroundings.clock.now() + NOTICE_MS;
    this.changeNotes?.box(this);
    this.map.notices.add(this);
  }

  /** Its subtopics are hidden on this page. The stored `collapsed` tells what others see. */
  get isFolded(): boolean {
    return this.collapsed.getValue() && !this.isUnfoldedHere;
  }

  /** Others have folded it, but its subtopics stay visible on this page while the user works there. */
  get isUnfoldedHere(): boolean {
    return this.map.userState.unfoldedHere.has(this);
  }

  /** Whether people sharing the map see who changed the topic last. It stays on a selected topic. */
  get showsNotice(): boolean {
    if (!this.lastUser || !this.lastUserAction) return false;
    return this.isSelected || this.map.surroundings.clock.now() <= this.#noticeEnd;
  }

  /** Also called for changes of the topic's font and note. */
  override propertyChanged(name: string, id: number): void {
    if (CHANGES_SIZE.has(id)) this.box.invalidateMeasures();
    // This also counts as a move: hidden topics block no relationships, images take up room while they load.
    if (name === 'visible' || name === 'imageId') this.box.markMoved();
    if (id === PropertyId.property_Change_Topic_link)
      this.map.ports.ui.onBackendEvent('onChangedLinks', this.link.getValue());
    if (id === PropertyId.property_Change_Topic_tieShape) this.box.markMoved();
    // A boundary follows the colours of the first topic in it.
    if (id === PropertyId.property_Change_Topic_fillColor)
      for (const boundary of this.boundaries) boundary.fillColor.recompute();
    if (id === PropertyId.property_Change_Topic_lineColor)
      for (const boundary of this.boundaries) boundary.lineColor.recompute();
  }

  get font(): Font {
    this.#ownFont ??= new Font(this.map, this, this.#storedFont);
    return this.#ownFont;
  }

  /** Its own font, or that of the map's style. */
  get shownFont(): ShownFont {
    return this.#ownFont ?? styleEntryOf(this)?.font ?? this.font;
  }

  get note(): Note {
    this.#ownNote ??= new Note(this.map, this, this.#storedNote);
    return this.#ownNote;
  }

  get hasNote(): boolean {
    return this.#ownNote !== undefined && this.#ownNote.html.getValue() !== '';
  }

  get propertyList(): CustomPropertyList {
    this.#properties ??= new CustomPropertyList(this);
    return this.#properties;
  }

  get customProperties(): readonly CustomProperty[] {
    return this.#properties?.items ?? [];
  }

  notifyCustomProperties(): void {
    this.box.invalidateMeasures();
    const properties = this.propertyList.forUi();
    this.map.ports.ui.onBackendEvent('onChangedCustomProperties', properties);
  }

  /** Takes over the look of a new place or map style, as far as the user has not set it. */
  followStyle(): void {
    this.#ownFont?.followStyle();
    for (const cell of cellsOf(this)) cell.recompute();
    this.box.invalidateMeasures();
  }

  clearTextFormats(): void {
    clearTextFormats(this);
  }

  clearOtherFormats(): void {
    const { shape, lineColor, linePattern, lineWidth, fillColor, tieShape, tieWidth } = this;
    for (const cell of [shape, lineColor, linePattern, lineWidth, fillColor, tieShape, tieWidth]) {
      cell.editToAutomatic();
    }
  }

  clearFormats(): void {
    this.clearTextFormats();
    this.clearOtherFormats();
  }

  /** Replaces an automatic text colour that can't be read on a background which the user has chosen. */
  get shownFontColor(): string {
    const color = this.fontColor.getValue();
    if (!this.fontColor.isAutomatic()) return color;
    const background = chosenBackgroundOf(this);
    return background ? readableOn(color, background) : color;
  }

  isTextFormatAutomatic(): boolean {
    return this.fontColor.isAutomatic() && (this.#ownFont?.isAutomatic() ?? true);
  }

  /** To be called before any field changes that is neither a cell, a list nor the box. */
  noteFields(): void {
    const { parent, rootType, depth, image } = this;
    this.changeNotes?.fields<Topic>(this, { parent, rootType, depth, image });
  }

  addIcon(icon: IconResource): void {
    this.changeNotes?.list(this.icons);
    this.icons.push(icon);
    this.box.invalidateMeasures();
  }

  removeIcon(icon: IconResource): void {
    this.changeNotes?.list(this.icons);
    removeFrom(this.icons, icon);
    this.box.invalidateMeasures();
  }

  removeAllIcons(): void {
    this.changeNotes?.list(this.icons);
    this.icons.length = 0;
    this.box.invalidateMeasures();
  }

  /** Icons with the same address share a picture. */
  setIconPicture(address: string, picture: Picture): void {
    this.changeNotes?.box(this);
    for (const icon of this.icons) if (icon.getUrl() === address) icon.picture = picture;
  }

  /** Sets the image once its picture has loaded; null removes it. */
  setImage(image: ImageResource | null): void {
    this.noteFields();
    this.image = image;
    this.box.isSizeFrozen = false;
    this.box.invalidateMeasures();
  }

  /** The pointer is over the topic. */
  get isHovered(): boolean {
    return this.map.overlays.hoveredTopic === this;
  }

  getTieStart(angle: number, child: Topic, childCenter: MapPoint): MapPoint {
    return pinOut(this, angle, child, childCenter).point;
  }

  getTieEnd(angle: number, parent: TopicParent, from: MapPoint): MapPoint {
    return pinIn(this, angle, parent, from).to;
  }
}

const CHANGES_SIZE: ReadonlySet<number> = new Set([
  PropertyId.property_Change_Topic_Text,
  PropertyId.property_Change_Topic_shape,
  PropertyId.property_Change_Topic_lineWidth,
  ...CHANGES_TEXT_SIZE,
  PropertyId.property_Change_Topic_note_html,
  PropertyId.property_Change_Topic_link,
  PropertyId.property_Change_Topic_iconPosition,
  PropertyId.property_Change_Topic_imagePosition,
  PropertyId.property_Change_Topic_imageSize,
]);
