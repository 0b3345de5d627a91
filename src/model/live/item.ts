import type { Fadable, Opacity } from '../../animation/fades.ts';
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { Guid } from '../../foundation/guid.ts';
import type { CellOwner, CellsOf, ChangeRecorder } from '../properties/cell.ts';
import { ItemType } from '../properties/editEnums.ts';
import type { TieShape } from '../properties/enums.ts';
import type { Field, ValueType } from '../properties/fieldKinds.ts';
import type { IMAGE_FIELDS } from '../properties/fields.ts';
import type { ChangeNotes } from './changeNotes.ts';
import type { Boundary } from './items/boundary.ts';
import type { Relationship } from './items/relationship.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import type { Picture } from './ports.ts';

/** Everything that an open map consists of: its topics, lines and boundaries, and all that they own. */
export abstract class MapObject implements CellOwner {
  /** None for the items of the built-in libraries. */
  abstract readonly map: MindMap | null;
  abstract readonly id: Guid;

  /** Written by the selection only. */
  isSelected = false;
  #owner: MapObject | null = null;

  /** Who changed the item last, for the notice that people sharing a map see. */
  lastUser: string | undefined;
  lastUserColor: string | undefined;
  /** What `lastUser` did, in a word. */
  lastUserAction: string | undefined;

  /**
   * The item under whose name changes are recorded: the topic of its font, the relationship of its label. An accessor, since text
   * parts override it.
   */
  get recordOwner(): MapObject | null {
    return this.#owner;
  }

  set recordOwner(item: MapObject | null) {
    this.#owner = item;
  }

  /** Tells people who share the map what `lastUser` did, in a word. */
  showNotice(word: string | undefined): void {
    this.lastUserAction = word;
  }

  get itemType(): ItemType {
    return ItemType.some;
  }

  /** Has to be told before anything visible on the map changes. Undefined while no changes are recorded. */
  get changeNotes(): ChangeNotes | undefined {
    return this.map?.journal.changeNotes;
  }

  get recorder(): ChangeRecorder | null {
    return this.map?.stack ?? null;
  }

  /** The value of a cell that nobody has set. Items that follow the map's style override this. */
  automaticValue<T>(_name: string, field: Field<T>): T {
    return field.initial;
  }

  propertyChanged(_name: string, _id: number, _code: ValueType): void {}

  /** Leaves the map's registries and the lists of its owners. */
  delete(): void {}
}

/** One for each `ITEM_LAYER`. Null: the layer does not fade at the moment. */
export const newOpacities = (): Opacity[] => [null, null, null, null, null, null, null];

/** What a relationship can end at. */
export interface Connectable extends MapObject, Fadable {
  readonly map: MindMap;
  readonly isVisible: boolean;
  /** The relationships that end here; one from the item to itself stands twice. */
  readonly relationships: Relationship[];
  readonly callouts: Topic[];
  /** Height divided by width. */
  getHeightRatio(): number;
  /** A relationship meets this item on its outline, not in a point. */
  hasOutline(): boolean;
  getOutgoingCenter(): MapPoint;
  getIncomingCenter(): MapPoint;
  /** Angles are in radians and turn clockwise, as on the screen. */
  getOutgoingPoint(angle: number): MapPoint;
  getIncomingPoint(angle: number): MapPoint;
}

/** What carries topics: a topic its children and callouts, a relationship or boundary callouts only. */
export interface TopicParent extends Connectable {
  readonly isCentral: boolean;
  readonly isFloating: boolean;
  readonly isSubtopic: boolean;
  readonly isCallout: boolean;
  readonly hasOnlyCallouts: boolean;
  readonly depth: number;
  readonly tieShapeOfChildren: TieShape;
  getQuickMenuPoint(right: boolean): MapPoint;
  /** Whether the quick menu on that side opens when the pointer comes to the point. */
  isInQuickMenuZone(point: MapPoint, radius: number, right: boolean): boolean;
  getAnchorRect(): Rect;
  getAnchor(): MapPoint;
  getAnchorAt(angle: number): MapPoint;
  /** Where the tie to a child leaves this item. */
  getTieStart(angle: number, child: Topic, childCenter: MapPoint): MapPoint;
  /** Where a tie enters this item that leaves the parent at `from`. */
  getTieEnd(angle: number, parent: TopicParent, from: MapPoint): MapPoint;
}

type PictureCells = 'guid' | 'name' | 'link' | 'imageType' | 'markerOrder' | 'base64';

/** A picture resource: an icon, a topic's image, the background or the foreground. The empty identifier means none. */
export interface PictureResource extends MapObject, Pick<CellsOf<typeof IMAGE_FIELDS>, PictureCells> {
  readonly map: MindMap;
  /** The address of the picture, which is also the key under which the loaded picture is shared. */
  getUrl(): string;
  picture: Picture | undefined;
}

export type MapItem = Topic | Relationship | Boundary;

export const isTopic = (item: MapObject | null | undefined): item is Topic =>
  item?.itemType === ItemType.topic;
export const isRelationship = (item: MapObject | null | undefined): item is Relationship =>
  item?.itemType === ItemType.relation;
export const isBoundary = (item: MapObject | null | undefined): item is Boundary =>
  item?.itemType === ItemType.boundary;
export const isMapItem = (item: MapObject | null): item is MapItem =>
  isTopic(item) || isRelationship(item) || isBoundary(item);

/** False for an item that was deleted while somebody still held it. */
export const isAlive = (item: MapItem): boolean => item.map.getItem(item.id) === item;
