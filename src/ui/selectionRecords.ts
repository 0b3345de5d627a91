/**
 * What the core tells about the selection: plain records, numbers and flags often as text, colours without "0x". Their members have
 * the names by which hosts read them.
 */
import type { FontFormatName } from '../model/properties/fontFormats.ts';

/** Whether a topic, a boundary, a relationship, or anything at all is selected. */
interface SelectedKinds {
  readonly t: boolean;
  readonly b: boolean;
  readonly r: boolean;
  readonly a: boolean;
}

export interface SelectionState extends SelectedKinds {
  readonly onlyMap: boolean;
  readonly count: number;
  readonly topicsCount: number;
  readonly boundariesCount: number;
  readonly relationshipsCount: number;
  readonly hasItems: boolean;
  readonly hasTopics: boolean;
  readonly hasBoundaries: boolean;
  readonly hasRelationships: boolean;
  readonly onlyTopics: boolean;
  readonly onlyBoundaries: boolean;
  readonly onlyRelationships: boolean;
  readonly onlyTopicsOrBoundaries: boolean;
  readonly onlyTopicsOrRelationships: boolean;
  readonly onlyRelationshipsOrBoundaries: boolean;
  readonly onlyOneTopic: boolean;
  readonly onlyOneBoundary: boolean;
  readonly onlyOneRelationship: boolean;
  readonly onlyTopicsAndBoundaries: boolean;
  readonly hasDiverseItemSelection: boolean;
  readonly onlyOneWithTie: boolean;
  readonly onlyOneWithoutTie: boolean;
  readonly allHaveTies: boolean;
  readonly canAddBoundary: boolean;
  readonly canCreateRelationship: boolean;
  readonly lastIsTopic: boolean;
  readonly lastIsBoundary: boolean;
  readonly lastIsRelationship: boolean;
  readonly fill: string;
  /** The map's background colour; only while nothing is selected. */
  readonly color?: string;
  readonly text: string;
  readonly canHasText: boolean;
}

/** The notice of a selection; empty while no map is open. */
export type SelectionNotice = Partial<SelectionState>;

export interface ShapeState extends SelectedKinds {
  /** Shape of the selected topic. */
  readonly ts: string;
  /** Shape of the selected relationship. */
  readonly rs: string;
  /** Shape of the selected boundary. */
  readonly bs: string;
  /** How the selected relationship begins, if there is one. */
  readonly ref1s?: string;
  /** How the selected relationship ends, if there is one. */
  readonly ref2s?: string;
  readonly fill: string;
}

export interface LineState extends SelectedKinds {
  readonly lineColor: string;
  readonly pattern: string;
  readonly lineWidth: string;
  readonly tieType: string;
  readonly tieWidth: string;
}

export interface FontState extends Readonly<Record<FontFormatName, string>> {
  readonly color: string;
  readonly clearTextFormatingEnabled: boolean;
}

/** The pictures of the selected topics; positions are those of the last one. */
export interface ImageState {
  readonly topicsCount: number;
  readonly hasimg: boolean;
  readonly imguid: string | null;
  readonly imgpos?: string;
  /** The highest number of icons on one of these topics. */
  readonly icons: number;
  /** Empty unless a single topic is selected. */
  readonly icoGuids: readonly string[];
  readonly icopos?: string;
}

/** The part of the map's state that the page reads. */
export interface BackgroundState {
  readonly mapStyleGuid?: string;
  readonly hasbg: boolean;
  readonly bguid: string | null;
  readonly bgIsTransformable?: string;
  readonly bgImagePlacement?: string;
  readonly bgimageTransparency?: string;
  readonly hasfg: boolean;
  readonly fguid: string | null;
  readonly fgIsTransformable?: string;
  readonly fgImageTransform?: string;
  readonly fgimageTransparency?: string;
}

export interface MapPropertyState {
  readonly color?: string;
}

export interface MapStyleEntry {
  readonly name: string;
  readonly value: string;
  readonly path: string;
}
