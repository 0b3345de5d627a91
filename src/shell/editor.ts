import type { Settings } from '../foundation/settings.ts';
import type { ImageEditor } from '../importExport/photoEditing.ts';
import type { MapPorts } from '../model/live/ports.ts';
import type { Space } from '../presentation/space/space.ts';
import type { PageHooks } from '../ui/hooks.ts';
import type { PictureStore } from '../view2d/canvas/pictureStore.ts';
import type { MindMapView } from '../view2d/mapView.ts';
import type { FileFormats } from './fileFormats.ts';
import type { Hands } from './hands.ts';
import type { HostNotifier } from './hostNotifier.ts';
import type { Lazy } from './lazy.ts';
import type { Handover } from './maps/handover.ts';
import type { HostMaps } from './maps/hostMaps.ts';
import type { Importing } from './maps/importing.ts';
import type { MainController } from './maps/mainController.ts';
import type { SavedMaps } from './maps/savedMaps.ts';
import type { Sharing } from './maps/sharing/sharing.ts';
import type { WebMaps } from './maps/webMaps.ts';
import type { PageServices } from './pageServices/pageServices.ts';
import type { PhotoEditor } from './photoEditor.ts';
import type { PngExporter } from './pngExporter.ts';
import type { ViewerPages } from './viewerPages.ts';

/** The parts of the running editor, as its commands reach them. */
export interface Editor {
  readonly settings: Settings;
  readonly host: HostNotifier;
  readonly frontEnd: PageHooks;
  readonly ports: MapPorts;
  readonly pictures: PictureStore;
  readonly view: MindMapView;
  readonly space: Space;
  readonly png: PngExporter;
  readonly photos: Lazy<PhotoEditor>;
  readonly viewerPages: Lazy<ViewerPages>;
  readonly imageEditor: Lazy<ImageEditor>;
  readonly services: PageServices;
  readonly controller: MainController;
  readonly hostMaps: HostMaps;
  readonly formats: FileFormats;
  readonly importing: Importing;
  readonly savedMaps: SavedMaps;
  readonly handover: Handover;
  readonly sharing: Sharing;
  readonly webMaps: WebMaps;
  /** Made with the first map. */
  hands(): Hands;
}
