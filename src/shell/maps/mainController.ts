import type { PMapDocument } from '../../model/live/map.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { letSomeTopicBeSelected } from '../../model/live/selection.ts';
import { newMap, openMap } from '../../model/live/storage/loadMap.ts';
import { getDB } from '../../model/live/storage/saveMap.ts';
import { type DMapDocument, mapSchema } from '../../model/records/mapDocument.ts';
import { toJsonText } from '../../model/records/schema.ts';
import type { MapIdentity, ServiceIds } from './identity.ts';
import { CREATION_ID } from './route.ts';

/** Of maps that nobody has named. */
export const USUAL_NAME = 'MyMap';

/** What files of the map are called. One that nobody has named goes by the text in its middle, as on the page of maps. */
export function titleOf({ name, central }: PMapDocument): string {
  const isNamed = name.getValue() !== USUAL_NAME || !central || central.text.isAutomatic();
  return (isNamed ? name : central.text).getValue();
}

interface ControllerParts {
  readonly identity: MapIdentity;
  readonly ports: MapPorts;
  /** Shows the map in the window, and gives it into the user's hands. */
  show(map: PMapDocument): void;
  /** A small picture of the map as Base64, if one can be drawn. */
  thumbnail(map: PMapDocument): string | undefined;
  /** Tells the service that this window has closed a stored map, and that nobody wants it if it was a draft, or untouched. */
  letGo(map: ServiceIds, isUnwanted: boolean): void;
  /** Lets the service keep a map that has come from a file. */
  storeDraft(map: PMapDocument): void;
}

/** Holds the one open map. Another one takes its place; it is never closed. */
export class MainController {
  readonly identity: MapIdentity;
  #map: PMapDocument | null = null;
  /** The one that stood last when the map was stored. After an undo another may stand there. */
  #storedStep: object | undefined;
  /** The open map has come from a file, or with work that nobody has saved. */
  #cameUnsaved = false;

  constructor(private readonly parts: ControllerParts) {
    this.identity = parts.identity;
  }

  get activeMap(): PMapDocument | null {
    return this.#map;
  }

  /** There is something to save. */
  get hasChanges(): boolean {
    const map = this.#map;
    return map !== null && (this.#cameUnsaved || map.stack.lastStep !== this.#storedStep);
  }

  /** A save is about to read the map. The result is to be called when that is stored; what was done since is not. */
  beginSave(map: PMapDocument): () => void {
    const { lastStep } = map.stack;
    return () => {
      if (map !== this.#map) return;
      this.#storedStep = lastStep;
      this.#cameUnsaved = false;
      this.identity.isDraft = false;
    };
  }

  /** The open map holds work from before it was opened, which the stored one lacks. */
  noteUnsavedWork(): void {
    this.#cameUnsaved = true;
  }

  defaultMap(): void {
    this.open(() => newMap(this.parts.ports, USUAL_NAME));
  }

  loadMap(record: DMapDocument, known?: Partial<ServiceIds>): PMapDocument {
    return this.open(() => openMap(this.parts.ports, record), known);
  }

  get #isServed(): boolean {
    const { isInWebView, standsAlone, isAnonymousUser } = this.parts.ports.settings;
    return !isInWebView && !standsAlone && !isAnonymousUser;
  }

  /** The service need not keep the map when another one takes its place. */
  get #isUnwanted(): boolean {
    const { isDraft, isFresh } = this.identity;
    return isDraft || (isFresh && !this.#map?.stack.lastStep);
  }

  /** When another map takes the place of the open one, the service keeps that with all that nobody has saved. */
  get staysWhole(): boolean {
    return this.identity.isStored && this.#isServed && !this.#isUnwanted;
  }

  /**
   * Opens a document that comes from a file. In a page of the hosting service it must not be saved over the stored map
   * that the page has shown, so it is new to the service, which keeps it from now on.
   */
  openDocument(make: () => PMapDocument, known: Partial<ServiceIds> = {}): void {
    const { isDemoUser, startFromQuery } = this.parts.ports.settings;
    const { mapKey, mapInstanceId, isStored } = this.identity;
    const isUnwanted = this.#isUnwanted;
    const isServed = this.#isServed;
    const leavesStored = isStored && isServed;
    this.open(make, leavesStored ? { ...known, mapKey: CREATION_ID } : known);
    this.noteUnsavedWork();
    if (leavesStored) this.parts.letGo({ mapKey, mapInstanceId }, isUnwanted);
    // Behind a page that a host fills there may be no service.
    if (isServed && startFromQuery && !isDemoUser && this.#map) this.parts.storeDraft(this.#map);
  }

  /**
   * Makes a map and puts it in the place of the open one, which stays when that fails. What the service will know the map
   * by has to be told before, since the addresses of its pictures hold it.
   */
  open(make: () => PMapDocument, known: Partial<ServiceIds> = {}): PMapDocument {
    const { mapKey, mapInstanceId } = this.identity;
    Object.assign(this.identity, known);
    try {
      const map = make();
      // What still moves belongs to the map that was open.
      this.parts.ports.frames.animation.maybeFlushOnGoingAnimation();
      this.#map = map;
      this.#storedStep = map.stack.lastStep;
      this.#cameUnsaved = false;
      this.identity.isDraft = false;
      this.identity.isFresh = false;
    } catch (error) {
      Object.assign(this.identity, { mapKey, mapInstanceId });
      throw error;
    }
    this.parts.show(this.#map);
    letSomeTopicBeSelected(this.#map);
    return this.#map;
  }

  /** The map as JSON text, as it is stored; `notice` names the notice to a host that it travels with. */
  textOf(map: PMapDocument, notice?: string): string {
    const record = getDB(map, { thumbnail: () => this.parts.thumbnail(map) });
    return toJsonText(mapSchema, { ...record, met: notice });
  }
}
