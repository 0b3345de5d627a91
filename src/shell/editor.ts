import type { Settings } from '../foundation/settings.ts';
import type { PictureEditing } from '../importExport/photoEditing.ts';
import type { MapPorts } from '../model/live/ports.ts';
import type { Space } from '../presentation/space/space.ts';
import type { UiHooks } from '../ui/hooks.ts';
import type { PictureStore } from '../view2d/canvas/pictureStore.ts';
import type { MindMapView } from '../view2d/mapView.ts';
import type { Interaction } from './createInteraction.ts';
import type { FileFormats } from './fileFormats.ts';
import type { HostNotifier } from './hostNotifier.ts';
import type { Lazy } from './lazy.ts';
import type { Handover } from './maps/handover.ts';
import type { HostMaps } from './maps/hostMaps.ts';
import type { Importing } from './maps/importing.ts';
import type { MainController } from './maps/mainController.ts';
import type { MapSaver } from './maps/mapSaver.ts';
import type { Sharing } from './maps/sharing/sharing.ts';
import type { WebMaps } from './maps/webMaps.ts';
import type { PageExporter } from './pageExporter.ts';
import type { PageServices } from './pageServices/pageServices.ts';
import type { PhotoEditor } from './photoEditor.ts';
import type { PngExporter } from './pngExporter.ts';

/** The parts of the running editor, as its commands reach them. */
export interface Editor {
  readonly settings: Settings;
  readonly host: HostNotifier;
  readonly ui: UiHooks;
  readonly ports: MapPorts;
  readonly pictures: PictureStore;
  readonly view: MindMapView;
  readonly space: Space;
  readonly png: PngExporter;
  readonly photoEditor: Lazy<PhotoEditor>;
  readonly pageExporter: Lazy<PageExporter>;
  readonly pictureEditing: Lazy<PictureEditing>;
  readonly services: PageServices;
  readonly controller: MainController;
  readonly hostMaps: HostMaps;
  readonly formats: FileFormats;
  readonly importing: Importing;
  readonly mapSaver: MapSaver;
  readonly handover: Handover;
  readonly sharing: Sharing;
  readonly webMaps: WebMaps;
  readonly interaction: Interaction;
}
