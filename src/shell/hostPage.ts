/** The page's configuration object: the host's settings, and what page and core offer each other while they run. */
import type { HoverHooks } from '../interaction/input/mapInput.ts';
import type { PictureLibraries } from '../model/properties/library/libraries.ts';
import type { Backdrop } from '../presentation/space/backdrop.ts';
import type { Ui } from '../ui/hooks.ts';
import type { PageServices } from './pageServices/pageServices.ts';

interface Orvella extends HoverHooks, Partial<PictureLibraries> {
  ovglobal_StyleLibrary?: unknown;
  /** Pictures of the map styles as data addresses, by identifier, where they cannot be fetched. */
  themePictures?: Readonly<Record<string, string>>;
  frontend?: Ui;
  core?: PageServices;
  /** Others are in the map, or have changed it since it was saved. */
  global_CollaborationOngoing?: boolean;
  /** How the 3D view is shown; its buttons set these before it is entered. */
  global_The3DStereo?: boolean;
  global_The3DLoop?: boolean;
  global_The3DAugmented?: boolean;
  /** The picture of the device's camera, for scenes in 3D. */
  dimension3?: Backdrop;
  /** The question to a user who leaves the guided tour. */
  quickTourConfirm?: string;
  /** Base64 of a map in XML that the page brings along. */
  file_ToLoad?: string;
}

// The cast is needed since scripts of the page or of a host set these globals.
const scope = globalThis as unknown as { orvella?: Orvella; tessaly_global_64?: string };

/** Pages and hosts know this object by the name `orvella`, which stored pages and scripts of hosts use. */
export function orvella(): Orvella {
  scope.orvella ??= {};
  return scope.orvella;
}

/** The map that an exported page, or a host's page, brings along. */
export const embeddedMap = (): string | undefined => orvella().file_ToLoad ?? scope.tessaly_global_64;
