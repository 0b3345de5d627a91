/** Maps that a native host hands to the editor. */
import { Guid } from '../../foundation/guid.ts';
import { PageMode } from '../../foundation/pageMode.ts';
import type { Settings } from '../../foundation/settings.ts';
import { base64urlsafe } from '../../foundation/texts/codecs.ts';
import { readEmbeddedMap } from '../../importExport/exportedPages/mapInPage.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapPorts } from '../../model/live/ports.ts';
import { newMap } from '../../model/live/storage/loadMap.ts';
import { type MapRecord, mapSchema } from '../../model/records/mapDocument.ts';
import { fromJsonText } from '../../model/records/schema.ts';
import { offerReaderMenu } from '../../view2d/menus/readerMenu.ts';
import type { HostNotifier } from '../hostNotifier.ts';
import type { MainController } from './mainController.ts';

/** Milliseconds before the host gets its new map as JSON, so that changes which it makes right after the call are included. */
const DELAY = 50;

interface HostMapsParts {
  readonly controller: MainController;
  readonly ports: MapPorts;
  readonly host: Pick<HostNotifier, 'send' | 'sendNewMap'>;
  readonly settings: Settings;
  /** Base64 of the XML of a map that the page brings along. */
  embeddedMap(): string | undefined;
}

export class HostMaps {
  constructor(private readonly parts: HostMapsParts) {}

  clientNewMap(id: Guid, name = 'MyMap'): void {
    this.openNew(id, () => newMap(this.parts.ports, name));
  }

  /** Opens a map that the host doesn't have yet, and hands it to the host. */
  openNew(id: Guid, make: () => MindMap): void {
    const { controller, host } = this.parts;
    const makeWithId = () => {
      const map = make();
      map.guid.setValue(id);
      return map;
    };
    const map = controller.open(makeWithId, { mapKey: id, mapInstanceId: id });
    // Sends this map, even if another one is open by then.
    setTimeout(() => host.sendNewMap(controller.jsonOf(map, { notice: 'OnCreateMap' })), DELAY);
  }

  clientLoadMap(id: Guid, json = ''): void {
    const text = this.parts.settings.android ? base64urlsafe.decodeAndroid(json) : json;
    this.#load(id, fromJsonText(mapSchema, text ?? ''));
  }

  clientLoadFileToLoad(): void {
    const { controller, embeddedMap, settings } = this.parts;
    if (settings.pageMode === PageMode.readOnly) return;
    this.#load(Guid.create(), readEmbeddedMap(embeddedMap()));
    if (controller.activeMap) offerReaderMenu(controller.activeMap);
  }

  #load(id: Guid, record: MapRecord): void {
    if (!isMap(record)) throw new Error('This is no map');
    this.parts.controller.loadMap({ ...record, guid: id }, { mapKey: id, mapInstanceId: id });
    this.parts.host.send('onMapLoaded');
  }
}

/**
 * Any JSON object can be read as an empty map, which a host might then save over its own. A real map has `viewPresentations` even
 * when all its topics were deleted.
 */
const isMap = ({ topics, viewPresentations }: MapRecord) => topics.length + viewPresentations.length > 0;
