import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { RectF } from '../../foundation/geometry/rect.ts';
import type { GuidD } from '../../foundation/guid.ts';
import type { Alpha, IAlphaville } from '../../presentation/liveliness/fades.ts';
import { TRItemTypeEnum } from '../properties/editEnums.ts';
import type { ETieShape } from '../properties/enums.ts';
import type { Field, TRPropertyTypeEnum } from '../properties/fieldKinds.ts';
import type { IMAGE_FIELDS } from '../properties/fields.ts';
import type { CellOwner, CellsOf, ChangeRecorder } from '../properties/property.ts';
import type { ChangeNotes } from './changeNotes.ts';
import type { PBoundary } from './items/boundary.ts';
import type { PRelationship } from './items/relationship.ts';
import type { PTopic } from './items/topic.ts';
import type { PMapDocument } from './map.ts';
import type { Picture } from './ports.ts';

/** Everything that an open map consists of: its topics, lines and boundaries, and all that they own. */
export abstract class IMapItem implements CellOwner {
  /** None for the items of the built-in libraries. */
  abstract readonly map: PMapDocument | null;
  abstract readonly guID: GuidD;

  /** Written by the selection only. */
  isSelected = false;
  private owner: IMapItem | null = null;

  /** Who changed the item last, for the notice that people sharing a map see. */
  lastUser: string | undefined;
  lastUserColor: string | undefined;
  private action: string | undefined;

  /** The item under whose name changes are recorded: the topic of its font, the relationship of its label. */
  get ancestor(): IMapItem | null {
    return this.owner;
  }

  set ancestor(item: IMapItem | null) {
    this.owner = item;
  }

  /** What `lastUser` did, in a word. */
  get lastUserAction(): string | undefined {
    return this.action;
  }

  set lastUserAction(word: string | undefined) {
    this.action = word;
  }

  get itemType(): TRItemTypeEnum {
    return TRItemTypeEnum.some;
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

  propertyChanged(_name: string, _id: number, _code: TRPropertyTypeEnum): void {}

  /** Leaves the map's registries and the lists of its owners. */
  delete(): void {}
}

/** One for each `ITEM_LAYER`. Null: the layer does not fade at the moment. */
export const newAlphas = (): Alpha[] => [null, null, null, null, null, null, null];

/** What a relationship can end at. */
export interface IConnectable extends IMapItem, IAlphaville {
  readonly map: PMapDocument;
  readonly isVisible: boolean;
  /** The relationships that end here; one from the item to itself stands twice. */
  readonly relationships: PRelationship[];
  readonly callouts: PTopic[];
  /** Height divided by width. */
  getYaspect(): number;
  /** A relationship meets this item on its outline, not in a point. */
  useAdditionalRelCalc(): boolean;
  getRef1Center(): MapPoint;
  getRef2Center(): MapPoint;
  /** Angles are in radians and turn clockwise, as on the screen. */
  getRef1Point(angle: number): MapPoint;
  getRef2Point(angle: number): MapPoint;
}

/** What carries topics: a topic its children and callouts, a relationship or boundary callouts only. */
export interface IBalloonable extends IConnectable {
  readonly isCentral: boolean;
  readonly isFloat: boolean;
  readonly isNormalTopic: boolean;
  readonly isCallout: boolean;
  readonly mustHostCallouts: boolean;
  readonly level: number;
  readonly tieShapeOfChildren: ETieShape;
  getQMenuPoint(right: boolean): MapPoint;
  /** Whether the quick menu on that side opens when the pointer comes to the point. */
  isInQuickMenuZone(point: MapPoint, radius: number, right: boolean): boolean;
  getRefRect(): RectF;
  getRefCenter(): MapPoint;
  getRefPoint(angle: number): MapPoint;
  /** Where the tie to a child leaves this item. */
  getRefPointPinOut(angle: number, child: PTopic, childCenter: MapPoint): MapPoint;
  /** Where a tie enters this item that leaves the parent at `from`: for programs that draw ties of their own. */
  getRefPointPinIn(angle: number, parent: IBalloonable, from: MapPoint): MapPoint;
}

type PictureCells = 'guid' | 'name' | 'link' | 'imageType' | 'markerOrder' | 'base64';

/** A picture resource: an icon, a topic's image, the background or the foreground. The empty identifier means none. */
export interface IImage extends IMapItem, Pick<CellsOf<typeof IMAGE_FIELDS>, PictureCells> {
  readonly map: PMapDocument;
  /** The address of the picture, which is also the key under which the loaded picture is shared. */
  getUrlForResource(): string;
  picture: Picture | undefined;
}

export type MapItem = PTopic | PRelationship | PBoundary;

export const isTopic = (item: IMapItem | null | undefined): item is PTopic =>
  item?.itemType === TRItemTypeEnum.topic;
export const isRelationship = (item: IMapItem | null | undefined): item is PRelationship =>
  item?.itemType === TRItemTypeEnum.relation;
export const isBoundary = (item: IMapItem | null | undefined): item is PBoundary =>
  item?.itemType === TRItemTypeEnum.boundary;

/** False for an item that was deleted while somebody still held it. */
export const isAlive = (item: MapItem): boolean => item.map.getMapItemByUID(item.guID) === item;
