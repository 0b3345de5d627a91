import type { GuidD } from '../foundation/guid.ts';
import { newMap, openMap } from '../model/live/loadMap.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { MapPorts } from '../model/live/ports.ts';
import { getDB, type SavedAlong } from '../model/live/saveMap.ts';
import { letSomeTopicBeSelected } from '../model/live/selection.ts';
import { toJsonText } from '../model/records/kit.ts';
import { type DMapDocument, mapSchema } from '../model/records/mapDocument.ts';
import type { MapIdentity } from './identity.ts';

export interface ControllerParts {
  readonly identity: MapIdentity;
  readonly ports: MapPorts;
  /** Shows the map in the window, and gives it to the user's hands. */
  show(map: PMapDocument): void;
  thumbnail: NonNullable<SavedAlong['thumbnail']> extends () => infer Text
    ? (map: PMapDocument) => Text
    : never;
}

/** Holds the one open map. Opening another takes its place; it is never closed. */
export class MainController {
  #map: PMapDocument | null = null;

  constructor(private readonly parts: ControllerParts) {}

  get activeMap(): PMapDocument | null {
    return this.#map;
  }

  get identity(): MapIdentity {
    return this.parts.identity;
  }

  /** A map that has not been stored anywhere yet. */
  newMap(name = 'MyMap', id?: GuidD): void {
    const map = newMap(this.parts.ports, name);
    if (id) map.guid.setValue(id);
    this.activateMap(map);
  }

  loadMap(record: DMapDocument): void {
    this.activateMap(openMap(this.parts.ports, record));
  }

  activateMap(map: PMapDocument): void {
    // What still moves belongs to the map that was open.
    this.parts.ports.frames.animation.maybeFlushOnGoingAnimation();
    this.#map = map;
    this.parts.show(map);
    letSomeTopicBeSelected(map);
  }

  /** The open map as it is stored. */
  record(map: PMapDocument): DMapDocument {
    return getDB(map, { thumbnail: () => this.parts.thumbnail(map) });
  }

  text(map: PMapDocument): string {
    return toJsonText(mapSchema, this.record(map));
  }
}
