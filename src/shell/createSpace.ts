import type { FrameLoop } from '../animation/frameLoop.ts';
import type { Settings } from '../foundation/settings.ts';
import { Space } from '../presentation/space/space.ts';
import type { MindMapView } from '../view2d/mapView.ts';
import type { Interaction } from './createInteraction.ts';
import type { ErrorHook } from './errorHook.ts';
import { orvella } from './hostPage.ts';
import { ui } from './ui.ts';

interface CreateSpaceParts {
  readonly settings: Settings;
  readonly errors: ErrorHook;
  readonly view: MindMapView;
  readonly frames: FrameLoop;
  readonly isMobile: boolean;
  readonly interaction: Interaction;
}

/** Connects the 3D view with the editor and the page. */
export function createSpace({
  settings,
  errors,
  view,
  frames,
  isMobile,
  interaction,
}: CreateSpaceParts): Space {
  return new Space({
    settings,
    view,
    frames,
    isMobile,
    flags() {
      const { global_The3DStereo, global_The3DLoop, global_The3DAugmented } = orvella();
      return {
        isStereo: global_The3DStereo === true,
        isLooping: global_The3DLoop === true,
        isAugmented: global_The3DAugmented === true,
      };
    },
    backdropOr(own) {
      const shared = orvella();
      shared.dimension3 ??= own;
      return shared.dimension3;
    },
    watch: (surface) => interaction.input.watch(surface),
    ui,
    report: (error) => errors.report(error),
  });
}
