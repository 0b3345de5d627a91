import { isForReading } from '../../foundation/settings.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { ensureTopicSelected } from '../../model/live/selection.ts';
import { newMap, openMap } from '../../model/live/storage/loadMap.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { type MapRecord, mapSchema } from '../../model/records/mapDocument.ts';
import { toJsonText } from '../../model/records/schema.ts';
import { addTyped, type Handover } from './handover.ts';
import type { MapIdentity, ServiceIds } from './identity.ts';

/** The name of maps that the user has not named. */
export const DEFAULT_MAP_NAME = 'MyMap';

/** The title of the map, as for file names: its name or, if the user has given it none, the text of the central topic. */
export function titleOf({ name, central }: MindMap): string {
  // Hosts may open maps without any name.
  const given = name.getValue() || DEFAULT_MAP_NAME;
  const isNamed = given !== DEFAULT_MAP_NAME || !central || central.text.isAutomatic();
  // The central topic may have only a picture.
  return (!isNamed && central.text.getValue().trim()) || given;
}

export type DroppedByDiscard = 'nothing' | 'changes' | 'all';

interface ControllerParts {
  readonly identity: MapIdentity;
  readonly ports: MapPorts;
  /** Shows the map in the window, and lets the user work on it. */
  show(map: MindMap): void;
  /** A small picture of the map as Base64, if one can be drawn. */
  thumbnail(map: MindMap): string | undefined;
}

/** Stands for the last step in a picture that the service may lack. */
const NOT_DRAWN = {};

/** Holds the one open map. It is only ever replaced by another one, never closed. */
export class MainController {
  readonly identity: MapIdentity;
  #map: MindMap | null = null;
  /** The last undo step when the map was stored. The map has changes if its last step is another one now. */
  #storedStep: object | undefined;
  /** The last undo step that the service's picture of the map shows. */
  #drawnStep: object | undefined;
  /**
   * The map as it was opened is not what is stored: it came from a file, or with changes that nobody has saved, or a native host has
   * got it with later changes.
   */
  #isStartUnsaved = false;

  constructor(private readonly parts: ControllerParts) {
    this.identity = parts.identity;
  }

  get activeMap(): MindMap | null {
    return this.#map;
  }

  /**
   * There is something to save. Readers never have that: they can fold branches, but only for themselves. Native hosts may have it,
   * since they can also change a map that they show for reading.
   */
  get hasChanges(): boolean {
    const map = this.#map;
    const { settings } = this.parts.ports;
    if (!map || (isForReading(settings) && !settings.isInWebView)) return false;
    return this.#isStartUnsaved || this.#isChangedHere;
  }

  get #isChangedHere(): boolean {
    return this.#map?.stack.lastStep !== this.#storedStep;
  }

  /** Something has changed here that people would miss. They fold branches only to find their way. */
  get #isEditedHere(): boolean {
    return this.#isChangedHere && !this.#map?.stack.hasOnlyFolds(this.#storedStep);
  }

  /** Earlier visits have left changes unsaved. They stay when somebody discards changes: people take what they find again for kept. */
  get keepsEarlier(): boolean {
    const { isDraft, isStored } = this.identity;
    // After a save on this visit, discarding leads back to that, not to the map as it was opened.
    return this.#isStartUnsaved && !this.#isSavedHere && isStored && !isDraft;
  }

  get #isSavedHere(): boolean {
    return this.#storedStep !== undefined;
  }

  /** What of the map gets lost when somebody discards changes. */
  get droppedByDiscard(): DroppedByDiscard {
    const { isDraft, isFresh, isStored, templateId } = this.identity;
    // Maps of people without an account have a key, too, but nobody keeps them.
    const isKept = isStored && this.isServed && !isDraft && !this.#isEditedHere;
    if (!this.hasChanges || isKept) return 'nothing';
    // What a template has brought stays in the stored map.
    const isNew = (isFresh && templateId === '') || !isStored;
    return isDraft || (isNew && !this.#isSavedHere) ? 'all' : 'changes';
  }

  /** As `hasChanges`, but without folded branches. */
  get hasMoreThanFolds(): boolean {
    return this.hasChanges && (this.#isStartUnsaved || this.#isEditedHere);
  }

  /** To call before a save reads the map. Returns a function to call when that is stored: later changes stay unsaved. */
  beginSave(map: MindMap): () => void {
    const { lastStep } = map.stack;
    return () => {
      if (map !== this.#map) return;
      this.#storedStep = lastStep;
      this.#drawnStep = lastStep;
      this.#isStartUnsaved = false;
      this.identity.isDraft = false;
    };
  }

  /** To call before the service gets a new picture of the map. Returns false if the last one shows the same. */
  beginPicture(): boolean {
    const drawnStep = this.#drawnStep;
    this.#drawnStep = this.#map?.stack.lastStep;
    return this.#drawnStep !== drawnStep;
  }

  /** To call when the map was opened with earlier changes that the stored map lacks. */
  noteUnsavedWork(): void {
    this.#isStartUnsaved = true;
    this.#drawnStep = NOT_DRAWN;
  }

  openDefaultMap(): void {
    this.open(() => newMap(this.parts.ports, DEFAULT_MAP_NAME));
  }

  loadMap(record: MapRecord, known?: Partial<ServiceIds>): MindMap {
    return this.open(() => openMap(this.parts.ports, record), known);
  }

  /** The hosting service keeps the maps of this page. */
  get isServed(): boolean {
    const { isInWebView, standsAlone, isAnonymousUser } = this.parts.ports.settings;
    return !isInWebView && !standsAlone && !isAnonymousUser;
  }

  /** Whether the service may delete the open map when another one takes its place. */
  get isUnwanted(): boolean {
    const { isDraft, isFresh } = this.identity;
    return isDraft || (isFresh && !this.#map?.stack.lastStep);
  }

  /** Whether the service keeps the open map, with its unsaved changes, when another one takes its place. */
  get keepsUnsaved(): boolean {
    return this.identity.isStored && this.isServed && !this.isUnwanted;
  }

  /**
   * Makes a map and puts it in the place of the open one, which stays when that fails. The ids in `known` are set before `make`
   * runs, since the addresses of the map's pictures contain them.
   */
  open(make: () => MindMap, known: Partial<ServiceIds> = {}): MindMap {
    const { mapKey, mapInstanceId } = this.identity;
    Object.assign(this.identity, known);
    try {
      const map = make();
      // Ends the animations of the map that was open.
      this.parts.ports.frames.animation.endUnlessForShow();
      this.#map = map;
      this.#storedStep = map.stack.lastStep;
      this.#drawnStep = map.stack.lastStep;
      this.#isStartUnsaved = false;
      this.identity.isDraft = false;
      this.identity.isFresh = false;
      this.identity.passesNameOn = false;
    } catch (error) {
      Object.assign(this.identity, { mapKey, mapInstanceId });
      throw error;
    }
    this.parts.show(this.#map);
    ensureTopicSelected(this.#map);
    return this.#map;
  }

  /**
   * The map as JSON text, as it is stored, with the text that is being `typed`. `notice` is the name of the notice in which a host
   * gets it.
   */
  jsonOf(map: MindMap, { notice, typed }: { notice?: string; typed?: Handover['typed'] } = {}): string {
    const { isInWebView } = this.parts.ports.settings;
    // A native host stores what it gets, and doesn't tell. An undo may then lead back to the map as it was opened.
    if (isInWebView && map === this.#map && this.hasChanges) this.#isStartUnsaved = true;
    const record = mapRecord(map, { thumbnail: () => this.parts.thumbnail(map) });
    addTyped(record, typed);
    return toJsonText(mapSchema, { ...record, met: notice });
  }
}
