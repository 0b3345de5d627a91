import type { GuidD } from '../../foundation/guid.ts';
import type { Alpha, IAlphaville } from '../../presentation/liveliness/fades.ts';
import { automaticValue, MAP_DEFAULTS } from '../properties/defaults.ts';
import { TRItemTypeEnum } from '../properties/editEnums.ts';
import { TRPropertyNameEnum } from '../properties/edits.ts';
import type { Field } from '../properties/fieldKinds.ts';
import { MAP_FIELDS } from '../properties/fields.ts';
import { type CellsOf, defineCells, setUserValues } from '../properties/property.ts';
import type { Surroundings } from '../properties/styleRules.ts';
import type { DMapDocument } from '../records/mapDocument.ts';
import { Clearance } from './clearance/clearance.ts';
import {
  type IConnectable,
  IMapItem,
  isBoundary,
  isRelationship,
  isTopic,
  type MapItem,
  newAlphas,
} from './item.ts';
import type { PBoundary } from './items/boundary.ts';
import { Notices } from './items/notices.ts';
import { PViewPresentation } from './items/presentations.ts';
import type { PRelationship } from './items/relationship.ts';
import type { PTopic } from './items/topic.ts';
import type { LastPlace } from './lastPlace.ts';
import { MapJournal } from './mapJournal.ts';
import { type MapOverlays, watchedOverlays } from './overlays.ts';
import {
  PAttachment,
  PBackgroundImage,
  PForegroundImage,
  PIconLibrary,
  PImageLibrary,
  PMetaObj,
} from './pictures/resources.ts';
import type { EditStack, MapPorts, MapScreen } from './ports.ts';
import { routeRelationships } from './relationships/routeRelationships.ts';
import { MRelationshipStyle } from './styles/nextRelationshipStyle.ts';
import { PMapStyle } from './styles/styles.ts';
import { isMapItem } from './walks.ts';

export interface PMapDocument extends CellsOf<typeof MAP_FIELDS> {}

/**
 * The open map: it owns its items and finds them by identifier, and it holds what the map needs of the program.
 * What can be done with a map stands in the modules beside this one.
 */
export class PMapDocument extends IMapItem {
  /** Made before all other fields, since everything that changes asks it whether to record the change. */
  readonly journal = new MapJournal(
    () => this.needsRender(),
    () => routeRelationships(this),
  );
  readonly clearance = new Clearance(this);
  /** Topics and relationships that may have been moved, added, deleted or changed since lines were last led around texts. */
  readonly moved = new Set<IMapItem>();
  readonly topics: PTopic[] = [];
  readonly relationships: PRelationship[] = [];
  readonly boundaries: PBoundary[] = [];
  /** Floating topics, in the order in which they became floating. */
  readonly floats: PTopic[] = [];
  central: PTopic | null = null;

  readonly dictTopics = new Map<GuidD, PTopic>();
  readonly dictRelationships = new Map<GuidD, PRelationship>();
  readonly dictBoundaries = new Map<GuidD, PBoundary>();
  /** What change records name besides topics, relationships and boundaries: custom properties. */
  readonly dictTheOtherItems = new Map<GuidD, IMapItem>();

  /** In selection order; changed by the functions of `selection.ts` only. */
  readonly selectedItems: IMapItem[] = [];
  /** Called at every change of the selection, before the page is told. */
  readonly eventSelectionChanged = new Set<() => void>();
  /** Called when a picture has loaded that the map was already using, with the owner and number of the layer that shows it. */
  readonly eventPictureCame = new Set<(owner: IAlphaville, layer: number) => void>();
  /** Called when a topic has grown with an image that came late. */
  readonly eventTopicGrew = new Set<(topic: PTopic) => void>();
  /** Kept by `selection.ts`, for the keyboard. */
  lastPlace: LastPlace | undefined;
  /** The topic that the user has just deselected by clicking it again. What is typed next is still meant for it. */
  justDeselected: PTopic | null = null;
  /**
   * The page was replaced by its updated version while the user may have been typing, and an Enter may have been lost: letters
   * begin the next topic instead of replacing the selected text.
   */
  mayHaveLostKeys = false;
  /** Topics that others have folded while this user was working below them. They stay open on this page until the user leaves. */
  readonly openHere = new Set<PTopic>();
  readonly overlays: MapOverlays = watchedOverlays(this);
  /** The notices on topics about who has just changed them. */
  readonly notices = new Notices();
  /** Set during a drag that is not recorded yet. Any other edit calls it first, so that the drag is recorded before it. */
  recordDrag: (() => void) | undefined;
  /** Opacity of the background colour, the background picture and the foreground picture. */
  readonly alphas: Alpha[] = newAlphas();
  readonly betas: Alpha[] = [null];

  /** Replaced whole when the map takes another style. */
  mapStyles: PMapStyle;
  /** The pictures that the map has used. */
  readonly mapIcons: PIconLibrary;
  readonly mapImages: PImageLibrary;
  /** Replaced whole when the map gets another picture. */
  backgroundImage: PBackgroundImage;
  foregroundImage: PForegroundImage;
  readonly _metaobj_: PMetaObj;
  readonly attachments: readonly PAttachment[];
  /** Recordings go to the first one; there always is one. */
  readonly viewPresentations: readonly PViewPresentation[];
  /** The look of the next new relationship. */
  readonly mementoRelationshipStyle = new MRelationshipStyle(this);
  /** What the hosting service noted about the map, as it came. */
  readonly _metadata_: string | undefined;
  readonly stack: EditStack;
  readonly screen: MapScreen;

  /** Takes over what the record says of the map itself; `openMap` then makes its items. */
  constructor(
    readonly ports: MapPorts,
    record: DMapDocument,
  ) {
    super();
    setUserValues(this, MAP_FIELDS, record);
    this.mapStyles = new PMapStyle(this, record.mapStyles);
    this.mapIcons = new PIconLibrary(this, record.mapIcons);
    this.mapImages = new PImageLibrary(this, record.mapImages);
    this.backgroundImage = new PBackgroundImage(this, record.backgroundImage);
    this.foregroundImage = new PForegroundImage(this, record.foregroundImage);
    this._metaobj_ = new PMetaObj(this, record._metaobj_);
    this.attachments = record.attachments.map((attachment) => new PAttachment(this, attachment));
    const presentations = record.viewPresentations.map((view) => new PViewPresentation(this, view));
    this.viewPresentations = presentations.length > 0 ? presentations : [new PViewPresentation(this)];
    this._metadata_ = record._metadata_;
    // Last, since they may look at the map.
    const { stack, screen } = ports.partsFor(this);
    this.stack = stack;
    this.screen = screen;
  }

  get map(): this {
    return this;
  }

  get guID(): GuidD {
    return this.guid.getValue();
  }

  override get itemType(): TRItemTypeEnum {
    return TRItemTypeEnum.map;
  }

  get surroundings(): Surroundings {
    return this.ports.surroundings;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(MAP_DEFAULTS, this, name, field);
  }

  /** The page shows the background colour, also while it changes, and labels stay readable on it. */
  override propertyChanged(_name: string, id: number): void {
    if (id !== TRPropertyNameEnum.property_Change_Map_bgColor) return;
    for (const { textNode } of this.relationships) textNode.fontColor.polish();
    this.mementoRelationshipStyle.fontColor.polish();
    this.ports.page.onPropertyChanged();
  }

  /** Has to be called before one of these fields is replaced. */
  noteFields(): void {
    const { central, mapStyles, backgroundImage, foregroundImage } = this;
    this.changeNotes?.fields<PMapDocument>(this, { central, mapStyles, backgroundImage, foregroundImage });
  }

  pictureCame(owner: IAlphaville, layer: number): void {
    for (const listener of this.eventPictureCame) listener(owner, layer);
  }

  /**
   * Requests a new frame. The journal, the selection and the overlays do so at every change; other code only for what these
   * can't know, such as a picture that was loaded.
   */
  needsRender(): void {
    this.ports.frames.needsRender();
  }

  getTopicByUID(id: GuidD): PTopic | null {
    return this.dictTopics.get(id) ?? null;
  }

  /** The topics with these identifiers, as far as the map has them. */
  getTopicsByUID(ids: readonly GuidD[]): PTopic[] {
    return ids.map((id) => this.getTopicByUID(id)).filter(isTopic);
  }

  getRelationshipByUID(id: GuidD): PRelationship | null {
    return this.dictRelationships.get(id) ?? null;
  }

  getBoundaryByUID(id: GuidD): PBoundary | null {
    return this.dictBoundaries.get(id) ?? null;
  }

  /** A topic, boundary or relationship: what topics can hang on and relationships end at. */
  getMapItemByUID(id: GuidD): PTopic | PBoundary | PRelationship | null {
    return this.getTopicByUID(id) ?? this.getBoundaryByUID(id) ?? this.getRelationshipByUID(id);
  }

  getOtherItemByUID(id: GuidD): IMapItem | null {
    return this.dictTheOtherItems.get(id) ?? null;
  }

  get allMapItems(): IConnectable[] {
    return [...this.topics, ...this.relationships, ...this.boundaries];
  }

  get lastSelected(): IMapItem | null {
    return this.selectedItems.at(-1) ?? null;
  }

  #lastIf<T extends IMapItem>(isKind: (item: IMapItem | null) => item is T): T | null {
    const last = this.lastSelected;
    return isKind(last) ? last : null;
  }

  /** Null when the item selected last is not a topic, even if topics are selected, too. The same goes for the other kinds. */
  get lastSelectedTopic(): PTopic | null {
    return this.#lastIf(isTopic);
  }

  get lastSelectedRelationship(): PRelationship | null {
    return this.#lastIf(isRelationship);
  }

  get lastSelectedBoundary(): PBoundary | null {
    return this.#lastIf(isBoundary);
  }

  /** What callouts can hang on, and relationships end at. */
  get lastSelectedBalloonable(): MapItem | null {
    return this.#lastIf(isMapItem);
  }

  get selectedTopics(): PTopic[] {
    return this.selectedItems.filter(isTopic);
  }

  get selectedRelationships(): PRelationship[] {
    return this.selectedItems.filter(isRelationship);
  }

  get selectedBoundaries(): PBoundary[] {
    return this.selectedItems.filter(isBoundary);
  }
}
defineCells(PMapDocument.prototype, MAP_FIELDS);
