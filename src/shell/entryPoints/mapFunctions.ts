/** Opening, saving and leaving maps. */
import { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';
import { exportMapStyle } from '../../model/live/styles/styleExport.ts';
import { toJsonText } from '../../model/records/schema.ts';
import { mapStyleSchema } from '../../model/records/styleRecords.ts';
import type { Editor } from '../editor.ts';
import type { EntryPointFunctions } from './bind.ts';

export const mapFunctions = ({
  controller,
  ui,
  handover,
  hostMaps,
  importing,
  ports: { frames },
  mapSaver,
  settings,
  sharing,
}: Editor) => {
  /** Applies the options of a native host. Shadows are drawn unless `skipShadows` is set. */
  const takeOptions = (options: Readonly<Record<string, unknown>>) => {
    frames.skipShadow = Boolean(options.skipShadows);
  };
  /** Makes open panels write their text, such as a note, into the map. */
  const takeWritten = () => void ui.onBackendEvent('doHandIn', null);
  const textOf = (map: MindMap) => {
    takeWritten();
    return controller.jsonOf(map, { typed: handover.typed });
  };
  return {
    coreNewMap(options, guid, name) {
      takeOptions(options);
      hostMaps.clientNewMap(guid, name);
    },
    coreLoadMap(options, guid, _name, json) {
      takeOptions(options);
      hostMaps.clientLoadMap(guid, json);
    },
    coreLoadFileToLoad: () => hostMaps.clientLoadFileToLoad(),
    coreImport: (type, _mapKey, name, data) => void importing.clientImportMap(type, name, data),
    coreOpenAsMap: (name = '', mapKey = '', file = '') => void importing.webOpenAsMap(name, mapKey, file),
    coreSaveMap: (map) => textOf(map),
    coreSaveMapJSON: (map) => JSON.parse(textOf(map)),
    coreSaveStyle: (map) => toJsonText(mapStyleSchema, exportMapStyle(map)),
    webSaveMap(close) {
      takeWritten();
      // Also saves the text of an item that is being typed. The user can go on typing.
      if (!close) handover.commitText();
      const { activeMap } = controller;
      // Users without an account get the map as a file: the page has saved it before it calls this.
      if (activeMap && settings.isAnonymousUser) controller.beginSave(activeMap)();
      ui.onProgressStarting('saving', false);
      void mapSaver.webSaveMap(close);
    },
    webCleanMap: () => void mapSaver.closeWithoutSaving(),

    getActiveMapKey: () => controller.identity.mapKey,
    getActiveMapInstanceId: () => controller.identity.mapInstanceId,
    getActiveMapName: (map) => map.name.getValue(),
    setActiveMapName: (map, name = 'MyMap') => map.name.setValue(name),
    getActiveMapSuggestedName() {
      const map = controller.activeMap;
      return (map?.central ?? map?.floats[0])?.text.getValue() ?? 'MindMap';
    },
    getNewGuid: () => Guid.create(),
    getCollaborators: () => sharing.sessionOf(controller.activeMap)?.names ?? null,
    stackIsOnZero() {
      takeWritten();
      return !controller.hasChanges;
    },
    keepsUnsaved: () => controller.keepsUnsaved,
    droppedByDiscard: () => controller.droppedByDiscard,
    isDemoUser: () => settings.isDemoUser,
    isAnonymousUser: () => settings.isAnonymousUser,
  } satisfies Partial<EntryPointFunctions>;
};
