import { type MapPoint, Point, Size } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { random } from '../foundation/random.ts';
import type { Direction } from '../model/live/clearance/footprint.ts';
import { coversOthers, offsetToFreePlace } from '../model/live/clearance/offsetToFreePlace.ts';
import { createBoundary, createRelationship } from '../model/live/commands/createLines.ts';
import {
  createCentralTopic,
  createFloatingTopic,
  createSubtopic,
} from '../model/live/commands/createTopics.ts';
import { toggleFolded } from '../model/live/commands/fold.ts';
import { addIcons } from '../model/live/commands/icons.ts';
import { changeBgImage, changeFgImage } from '../model/live/commands/mapPictures.ts';
import { changeOneTopicImage } from '../model/live/commands/topicImages.ts';
import { edit } from '../model/live/edit.ts';
import { chooseValue } from '../model/live/formats/chooseValue.ts';
import { updateDependentValues } from '../model/live/formats/dependentValues.ts';
import { changeHasRainbowStyle } from '../model/live/formats/mapFormats.ts';
import { setMapStyle } from '../model/live/formats/mapStyle.ts';
import { applyRainbowColors } from '../model/live/formats/rainbow.ts';
import { isTopic, type MapItem } from '../model/live/item.ts';
import type { Boundary } from '../model/live/items/boundary.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { growsLeft } from '../model/live/measures/growsLeft.ts';
import { fitTopicImage } from '../model/live/measures/topicImageSize.ts';
import { completeAddress } from '../model/live/pictures/addresses.ts';
import type { IconResource } from '../model/live/pictures/resources.ts';
import { moveTo, recordMove } from '../model/live/placement/moveBranch.ts';
import { arrangeBranch, arrangeMainBranches } from '../model/live/placement/oneSidedLayout.ts';
import { updateSiblingOrder } from '../model/live/placement/siblingOrder.ts';
import { type Cell, cellOf } from '../model/properties/cell.ts';
import { EditKind } from '../model/properties/edits.ts';
import type { ImageType } from '../model/properties/enums.ts';
import { MoveType } from '../model/properties/viewEnums.ts';
import { joinLinks, LinkTarget, splitLinks } from '../model/records/links.ts';
import type { MapStyleRecord } from '../model/records/styleRecords.ts';
import { FORMATS, type Formatted, type FormatValues, readWebColor } from './itemFormats.ts';

/** A text that becomes a topic. Lists contain each after its parent. */
export interface TreeIdea<I> {
  readonly text: string;
  readonly parent?: I | undefined;
}

/**
 * Adds all content from outside to a map. Its methods create items and fill the one that was created last. Each call is an undo
 * step of its own; callers join several of them by `group`. Most methods do nothing when their value is undefined, so values can
 * be passed on as they were read.
 */
export class ImportingContext {
  topic: Topic | null = null;
  currentRelationship: Relationship | null = null;
  currentBoundary: Boundary | null = null;
  /** Topics without a parent get a random place in a square of this size around the origin, until they are placed. */
  floatRange = 2000;

  constructor(readonly map: MindMap) {}

  // The next five methods are for programs that use the toolkit (`shell/toolkit.ts`): with them, all steps for an item can be
  // written as one chain of calls.

  set(work: (context: this) => void): this {
    work(this);
    return this;
  }

  do(work: (topic: Topic | null) => void): this {
    work(this.topic);
    return this;
  }

  /** Calls `work` unless the selected value is undefined or null. */
  whenPresent<T>(select: (context: this) => T, work: (context: this, value: NonNullable<T>) => void): this {
    const value = select(this);
    if (value !== undefined && value !== null) work(this, value);
    return this;
  }

  /** Does nothing: it marks the end of the steps for one value in a chain. */
  continue(): this {
    return this;
  }

  centralOrFloating(isCentral: boolean): this {
    return isCentral ? this.central() : this.floating();
  }

  with(item: Topic | Relationship | null): this {
    if (item === null || isTopic(item)) this.topic = item;
    else this.currentRelationship = item;
    return this;
  }

  central(): this {
    return this.with(createCentralTopic(this.map, randomPoint(this.floatRange)));
  }

  floating(): this {
    return this.with(createFloatingTopic(this.map, randomPoint(this.floatRange)));
  }

  /** Much faster than to create a floating topic and give it a parent afterwards. */
  subtopic(parent: Topic): this {
    return this.with(createSubtopic(parent));
  }

  /** Creates topics with these texts. Ideas without a parent become children of `target`, or floating topics if it is null. */
  tree<I extends TreeIdea<I>>(ideas: Iterable<I>, target: Topic | null): Map<I, Topic> {
    const topics = new Map<I, Topic>();
    for (const idea of ideas) {
      const parent = idea.parent ? topics.get(idea.parent) : target;
      const { topic } = (parent ? this.subtopic(parent) : this.floating()).text(idea.text);
      if (topic) topics.set(idea, topic);
    }
    return topics;
  }

  relationship(start: MapItem | null | undefined, end: MapItem | null | undefined): this {
    this.currentRelationship = createRelationship(this.map, start, end);
    return this;
  }

  boundary(topic: Topic): this {
    this.currentBoundary = createBoundary(this.map, [topic]);
    return this;
  }

  /** An undefined or empty text empties the topic; if `isStrict`, it changes nothing. */
  text(text = '', isStrict = false): this {
    if (isStrict && text === '') return this;
    return this.#write(EditKind.property_Change_Topic_Text, this.topic?.text, text);
  }

  /** The text may be HTML. It is stored unchanged, and made safe only when it is shown. */
  note(text?: string): this {
    return this.#replace(
      EditKind.property_Change_Topic_note_html,
      this.topic?.note.html,
      text && asNote(text),
    );
  }

  /** Replaces all links of the topic. */
  link(address?: string): this {
    return this.#replace(EditKind.property_Change_Topic_link, this.topic?.link, address && onlyLink(address));
  }

  /** Replaces all links of the topic by one to another topic of the map. */
  linkToTopic(target?: Topic): this {
    const links = target && LinkTarget.writeUrls(LinkTarget.parseUrls(`topic:${target.id}`));
    return this.#replace(EditKind.property_Change_Topic_link, this.topic?.link, links);
  }

  /** Adds a link before the others, and removes those that are `outdated`. */
  addLink(address?: string, outdated: readonly string[] = []): this {
    const link = this.topic?.link;
    const links = link && address && linksWith(linksWithout(link.getValue(), outdated), address);
    return this.#replace(EditKind.property_Change_Topic_link, link, links);
  }

  /** The text at the relationship. */
  label(text?: string): this {
    if (!text) return this;
    return this.#write(EditKind.property_Change_Topic_Text, this.currentRelationship?.textNode.text, text);
  }

  collapse(isFolded: boolean): this {
    if (this.topic && this.topic.isFolded !== isFolded) toggleFolded(this.topic);
    return this;
  }

  icon(icon?: IconResource): this {
    const { map, topic } = this;
    if (!icon || !topic) return this;
    edit(map, EditKind.method_Add_Topic_Icon, (step) => {
      addIcons(step, [[topic, map.mapIcons.addIcon(icon).clone()]]);
    });
    return this;
  }

  mindMasterIcon(name = ''): this {
    return this.icon(this.map.ports.library.mindMasterIcon(name, this.map));
  }

  freeMindIcon(name = ''): this {
    return this.icon(this.map.ports.library.freeMindIcon(name, this.map));
  }

  image(id: string | undefined, type: ImageType): this {
    const { map, topic } = this;
    const image = id && map.ports.library.imageFromId(id, type, map);
    if (!image || !topic || topic.imageId.getValue() === image.id) return this;
    edit(map, EditKind.property_Change_Topic_image, (step) => {
      changeOneTopicImage(topic, image, step);
    });
    return this;
  }

  /** How large the topic shows its image. */
  imageSize(size: Size): this {
    return this.#write(EditKind.property_Change_Topic_imageSize, this.topic?.imageSize, String(size));
  }

  /** Takes the natural size of the topic's image, which may still be loading, and sets the size at which the topic shows it. */
  imageSizeFromText(text?: string): this {
    const size = Size.parseOptional(text);
    if (!this.topic || !size || !(size.width > 0 && size.height > 0)) return this;
    this.imageSize(fitTopicImage(size));
    if (!Guid.isEmpty(this.topic.imageId.getValue())) this.topic.box.measureWithImage(size);
    return this;
  }

  background(id: string | undefined, type: ImageType): this {
    const { map } = this;
    const image = id && map.ports.library.imageFromId(id, type, map);
    if (image && image.id !== map.backgroundImage.id) changeBgImage(map, image);
    return this;
  }

  foreground(id: string | undefined, type: ImageType): this {
    const { map } = this;
    const image = id && map.ports.library.imageFromId(id, type, map);
    if (image && image.id !== map.foregroundImage.id) changeFgImage(map, image);
    return this;
  }

  rainbow(isOn: boolean): this {
    changeHasRainbowStyle(this.map, isOn);
    return this;
  }

  /** Only for new maps: setting the style cannot be undone. */
  style(style?: MapStyleRecord): this {
    if (!style) return this;
    edit(this.map, EditKind.property_Change_Map_mapStyles, () => {
      setMapStyle(this.map, style);
      applyRainbowColors(this.map);
    });
    return this;
  }

  /** Changes a property of the map or of a current item, recorded as this kind of edit. An empty text changes nothing. */
  change<T>(kind: EditKind, select: (context: this) => Cell<T> | undefined, value?: NoInfer<T>): this {
    const cell = select(this);
    if (!cell || value === undefined || value === '') return this;
    const { map, topic, currentRelationship } = this;
    const item = [map, topic, currentRelationship].find((each) => each === cell.owner);
    edit(map, kind, () => {
      chooseValue(cell, value);
      if (item) updateDependentValues(item, cell.field.id);
    });
    return this;
  }

  /** Formats the map or a current item: `format('font', { bold: true, size: 14 })`. */
  format<P extends keyof Formatted>(part: P, values: FormatValues<P>): this {
    const item = this.#itemOf(part);
    if (!item) return this;
    const given: Readonly<Record<string, unknown>> = values;
    for (const [name, kind] of Object.entries(FORMATS[part])) {
      this.change(kind, () => cellOf(item, name), readWebColor(given[name]));
    }
    return this;
  }

  #itemOf(part: keyof Formatted): Formatted[keyof Formatted] | null | undefined {
    if (part === 'font') return this.topic?.font;
    if (part === 'relationship') return this.currentRelationship;
    return part === 'boundary' ? this.currentBoundary : this[part];
  }

  /** Puts the topic's left top corner at this point. Nothing else moves. */
  position(point?: MapPoint | null): this {
    return this.topic && point ? this.positions([[this.topic, point]]) : this;
  }

  /** Puts the topic's left top corner at this point, or beside it if the topic would cover others there. */
  freePosition(point: MapPoint, directions?: readonly Direction[]): this {
    const { topic } = this.position(point);
    return topic && coversOthers(topic)
      ? this.position(point.plus(offsetToFreePlace([topic], directions)))
      : this;
  }

  /** Moves many topics in one step. */
  positions(places: Iterable<readonly [Topic, MapPoint]>): this {
    const centers = Array.from(places, ([topic, point]) => {
      const before = topic.box.center;
      topic.box.setPosition(point);
      return [topic, before] as const;
    });
    return this.#recordMoves(centers);
  }

  /** Places the topic's descendants on one side of it: all of them, or only the branches of `column`. */
  arrangeColumn(extraGapX = 0, column?: readonly Topic[]): this {
    if (!this.topic) return this;
    const corners = arrangeBranch(this.topic, { toLeft: growsLeft(this.topic), extraGapX }, column);
    const centers = Array.from(corners, ([topic, corner]) => {
      return [topic, corner.plus(topic.box.center).minus(topic.box.position)] as const;
    });
    return this.#recordMoves(centers);
  }

  /** Places the descendants of the main topics beside them. Only for new maps: it makes no undo step. */
  arrangeMainBranches(): this {
    arrangeMainBranches(this.map);
    return this;
  }

  /** Places all branches beside their main topics, and floating topics at random in a square of this size around the origin. */
  arrangeAll(range: number): this {
    this.arrangeMainBranches();
    for (const topic of this.map.floats) moveTo(topic, randomPoint(range), MoveType.branchWithCallouts);
    return this;
  }

  /** Makes an undo step of moves that are done already. Takes the topics with their centres from before. */
  #recordMoves(moved: readonly (readonly [Topic, MapPoint])[]): this {
    edit(this.map, EditKind.method_Switch_Selected_Position, (step) => {
      for (const [topic, before] of moved) recordMove(step, topic, before, MoveType.topicOnly);
      updateSiblingOrder(moved.map(([topic]) => topic));
    });
    return this;
  }

  /** Makes no undo step when nothing changes. */
  #replace(kind: EditKind, cell: Cell<string> | undefined, value: string | undefined): this {
    return value && value !== cell?.getValue() ? this.#write(kind, cell, value) : this;
  }

  #write<T>(kind: EditKind, cell: Cell<T> | undefined, value: T): this {
    if (!cell) return this;
    edit(this.map, kind, () => cell.editValue(value));
    return this;
  }
}

const randomPoint = (range: number): MapPoint =>
  new Point((random.next() - 0.5) * range, (random.next() - 0.5) * range);

/** Topics store their notes as whole HTML documents. */
export const asNote = (html: string): string => `<html><body>${html}</body></html>`;

function linksWithout(links: string, addresses: readonly string[]): string {
  if (addresses.length === 0) return links;
  const outdated = new Set(addresses.map(completeAddress));
  return joinLinks(splitLinks(links).filter(({ address }) => !outdated.has(address)));
}

/** A topic's list of links that contains only this one. */
export const onlyLink = (address: string): string => linksWith('', address);

const linksWith = (links: string, address: string) =>
  LinkTarget.addOneLinkAtBeginning(links, completeAddress(address));
