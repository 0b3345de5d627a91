import type { Device } from '../../foundation/device.ts';
import type { Settings } from '../../foundation/settings.ts';

/** Controls of features that don't work yet. Take a name out of here, and the page offers it. */
const LATER = ['exportHtml'];

export interface Situation {
  readonly settings: Settings;
  readonly device: Device;
  readonly isDemoUser: boolean;
}

/** The controls that this host, device or kind of user never gets. */
export function absentControls({ settings, device, isDemoUser }: Situation): string[] {
  const rules: [boolean, ...string[]][] = [
    [!settings.presentIn3D, 'icon_3d_presentation'],
    [!settings.presentInVR, 'icon_3d_VR'],
    [!settings.presentInVR || device.isApple, 'icon_3d_AR'],
    [isDemoUser || settings.hideTopMenus, 'icon_hamburger'],
    [settings.hideTopMenus, 'help_and_close'],
    [settings.hideBottomMenus, 'zoom_minus', 'zoom_plus'],
    [settings.hidePresentation, 'icon_presentation'],
    [settings.hideNotes, 'icon_notes'],
    [isDemoUser || settings.hideUpload, 'btnUploadTopicImage', 'btnUploadMapPattern', 'btnUploadMapImage'],
    [isDemoUser || !settings.imageEdit, 'btnEditMapPattern', 'btnEditMapImage'],
    [!settings.textToSpeech, 'icon_speaker'],
    // Where there are no keys to cut, copy, paste and delete with.
    [!device.isMobile, 'dots'],
    [settings.glassen === 1, 'undo', 'redo'],
  ];
  return [...LATER, ...rules.flatMap(([applies, ...controls]) => (applies ? controls : []))];
}
