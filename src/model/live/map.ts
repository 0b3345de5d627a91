import type { Fadable, Opacity } from '../../animation/fades.ts';
import type { Guid } from '../../foundation/guid.ts';
import { type CellsOf, defineCells, setUserValues } from '../properties/cell.ts';
import { automaticValue, MAP_DEFAULTS } from '../properties/defaults.ts';
import { ItemType } from '../properties/editEnums.ts';
import { PropertyId } from '../properties/edits.ts';
import type { Field } from '../properties/fieldKinds.ts';
import { MAP_FIELDS } from '../properties/fields.ts';
import type { Surroundings } from '../properties/styleRules.ts';
import type { MapRecord } from '../records/mapDocument.ts';
import { Homes } from './clearance/homes.ts';
import { Clearance } from './clearance.ts';
import {
  type Connectable,
  isBoundary,
  isMapItem,
  isRelationship,
  isTopic,
  type MapItem,
  MapObject,
  newOpacities,
} from './item.ts';
import type { Boundary } from './items/boundary.ts';
import { TopicNotices } from './items/notices.ts';
import { Presentation } from './items/presentations.ts';
import type { Relationship } from './items/relationship.ts';
import type { Topic } from './items/topic.ts';
import { MapJournal } from './mapJournal.ts';
import { type MapOverlays, watchedOverlays } from './overlays.ts';
import {
  Attachment,
  BackgroundImage,
  ForegroundImage,
  MapIcons,
  MapImages,
  MetaObject,
} from './pictures/resources.ts';
import type { EditStack, MapPorts, MapViewport } from './ports.ts';
import { routeRelationships } from './relationships/routeRelationships.ts';
import { NextRelationshipStyle } from './styles/nextRelationshipStyle.ts';
import { MapStyle } from './styles/styles.ts';
import { UserState } from './userState.ts';

export interface MindMap extends CellsOf<typeof MAP_FIELDS> {}

/**
 * The open map: it owns its items and finds them by identifier, and it holds what the map needs of the program.
 * What can be done with a map stands in the modules beside this one.
 */
export class MindMap extends MapObject {
  /** Made before all other fields, since everything that changes asks it whether to record the change. */
  readonly journal = new MapJournal(
    () => this.needsRender(),
    () => routeRelationships(this),
  );
  readonly clearance = new Clearance(this);
  readonly homes = new Homes();
  /** Topics and relationships that may have been moved, added, deleted or changed since lines were last led around texts. */
  readonly changedSinceRouting = new Set<MapObject>();
  readonly topics: Topic[] = [];
  readonly relationships: Relationship[] = [];
  readonly boundaries: Boundary[] = [];
  /** Floating topics, in the order in which they became floating. */
  readonly floats: Topic[] = [];
  central: Topic | null = null;

  readonly topicsById = new Map<Guid, Topic>();
  readonly relationshipsById = new Map<Guid, Relationship>();
  readonly boundariesById = new Map<Guid, Boundary>();
  /** What change records name besides topics, relationships and boundaries: custom properties. */
  readonly customPropertiesById = new Map<Guid, MapObject>();

  /** In selection order; changed by the functions of `selection.ts` only. */
  readonly selectedItems: MapObject[] = [];
  /** Called at every change of the selection, before the page is told. */
  readonly selectionListeners = new Set<() => void>();
  /** Called when a picture has loaded that the map was already using, with the owner and number of the layer that shows it. */
  readonly pictureListeners = new Set<(owner: Fadable, layer: number) => void>();
  /** Called when a topic has grown with an image that came late. */
  readonly growthListeners = new Set<(topic: Topic) => void>();
  readonly userState = new UserState();
  readonly overlays: MapOverlays = watchedOverlays(this);
  /** The notices on topics about who has just changed them. */
  readonly notices = new TopicNotices();
  /** Opacity of the background colour, the background picture and the foreground picture. */
  readonly opacities: Opacity[] = newOpacities();
  readonly extraOpacities: Opacity[] = [null];

  /** Replaced whole when the map takes another style. */
  mapStyles: MapStyle;
  /** The pictures that the map has used. */
  readonly mapIcons: MapIcons;
  readonly mapImages: MapImages;
  /** Replaced whole when the map gets another picture. */
  backgroundImage: BackgroundImage;
  foregroundImage: ForegroundImage;
  readonly metaObject: MetaObject;
  readonly attachments: readonly Attachment[];
  /** Recordings go to the first one; there always is one. */
  readonly viewPresentations: readonly Presentation[];
  /** The look of the next new relationship. */
  readonly nextRelationshipStyle = new NextRelationshipStyle(this);
  /** What the hosting service noted about the map, as it came. */
  readonly metadata: string | undefined;
  readonly stack: EditStack;
  readonly viewport: MapViewport;

  /** Takes over what the record says of the map itself; `openMap` then makes its items. */
  constructor(
    readonly ports: MapPorts,
    record: MapRecord,
  ) {
    super();
    setUserValues(this, MAP_FIELDS, record);
    this.mapStyles = new MapStyle(this, record.mapStyles);
    this.mapIcons = new MapIcons(this, record.mapIcons);
    this.mapImages = new MapImages(this, record.mapImages);
    this.backgroundImage = new BackgroundImage(this, record.backgroundImage);
    this.foregroundImage = new ForegroundImage(this, record.foregroundImage);
    this.metaObject = new MetaObject(this, record._metaobj_);
    this.attachments = record.attachments.map((attachment) => new Attachment(this, attachment));
    const presentations = record.viewPresentations.map((view) => new Presentation(this, view));
    this.viewPresentations = presentations.length > 0 ? presentations : [new Presentation(this)];
    this.metadata = record._metadata_;
    // Last, since they may look at the map.
    const { stack, viewport } = ports.partsFor(this);
    this.stack = stack;
    this.viewport = viewport;
  }

  get map(): this {
    return this;
  }

  get id(): Guid {
    return this.guid.getValue();
  }

  override get itemType(): ItemType {
    return ItemType.map;
  }

  get surroundings(): Surroundings {
    return this.ports.surroundings;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(MAP_DEFAULTS, this, name, field);
  }

  /** The page shows the background colour, also while it changes, and labels stay readable on it. */
  override propertyChanged(_name: string, id: number): void {
    if (id !== PropertyId.property_Change_Map_bgColor) return;
    for (const { textNode } of this.relationships) textNode.fontColor.recompute();
    this.nextRelationshipStyle.fontColor.recompute();
    this.ports.ui.onPropertyChanged();
  }

  /** Has to be called before one of these fields is replaced. */
  noteFields(): void {
    const { central, mapStyles, backgroundImage, foregroundImage } = this;
    this.changeNotes?.fields<MindMap>(this, { central, mapStyles, backgroundImage, foregroundImage });
  }

  notifyPictureLoaded(owner: Fadable, layer: number): void {
    for (const listener of this.pictureListeners) listener(owner, layer);
  }

  /**
   * Requests a new frame. The journal, the selection and the overlays do so at every change; other code only for what these
   * can't know, such as a picture that was loaded.
   */
  needsRender(): void {
    this.ports.frames.needsRender();
  }

  getTopic(id: Guid): Topic | null {
    return this.topicsById.get(id) ?? null;
  }

  /** The topics with these identifiers, as far as the map has them. */
  getTopics(ids: readonly Guid[]): Topic[] {
    return ids.map((id) => this.getTopic(id)).filter(isTopic);
  }

  getRelationship(id: Guid): Relationship | null {
    return this.relationshipsById.get(id) ?? null;
  }

  getBoundary(id: Guid): Boundary | null {
    return this.boundariesById.get(id) ?? null;
  }

  /** A topic, boundary or relationship: what topics can hang on and relationships end at. */
  getItem(id: Guid): Topic | Boundary | Relationship | null {
    return this.getTopic(id) ?? this.getBoundary(id) ?? this.getRelationship(id);
  }

  getCustomProperty(id: Guid): MapObject | null {
    return this.customPropertiesById.get(id) ?? null;
  }

  get allMapItems(): Connectable[] {
    return [...this.topics, ...this.relationships, ...this.boundaries];
  }

  get lastSelected(): MapObject | null {
    return this.selectedItems.at(-1) ?? null;
  }

  #lastIf<T extends MapObject>(isKind: (item: MapObject | null) => item is T): T | null {
    const last = this.lastSelected;
    return isKind(last) ? last : null;
  }

  /** Null when the item selected last is not a topic, even if topics are selected, too. The same goes for the other kinds. */
  get lastSelectedTopic(): Topic | null {
    return this.#lastIf(isTopic);
  }

  get lastSelectedRelationship(): Relationship | null {
    return this.#lastIf(isRelationship);
  }

  get lastSelectedBoundary(): Boundary | null {
    return this.#lastIf(isBoundary);
  }

  /** What callouts can hang on, and relationships end at. */
  get lastSelectedItem(): MapItem | null {
    return this.#lastIf(isMapItem);
  }

  get selectedTopics(): Topic[] {
    return this.selectedItems.filter(isTopic);
  }

  get selectedRelationships(): Relationship[] {
    return this.selectedItems.filter(isRelationship);
  }

  get selectedBoundaries(): Boundary[] {
    return this.selectedItems.filter(isBoundary);
  }
}
defineCells(MindMap.prototype, MAP_FIELDS);
