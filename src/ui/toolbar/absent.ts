import type { Device } from '../../foundation/browser/device.ts';
import { isForReading, type Settings } from '../../foundation/settings.ts';

interface Situation {
  readonly settings: Settings;
  readonly device: Device;
  readonly isDemoUser: boolean;
  readonly hasNotes: boolean;
}

/** The controls that this host, device or kind of user never gets. */
export function absentControls({ settings, device, isDemoUser, hasNotes }: Situation): string[] {
  const rules: [boolean, ...string[]][] = [
    [!settings.presentIn3D, 'icon_3d_presentation'],
    [!settings.presentInVR, 'icon_3d_VR'],
    [!settings.presentInVR || device.isApple, 'icon_3d_AR'],
    [isDemoUser || settings.hideTopMenus, 'icon_hamburger'],
    [isDemoUser, 'research'],
    [settings.hideTopMenus, 'help_and_close'],
    [settings.hideBottomMenus, 'zoom_minus', 'zoom_plus'],
    [settings.hidePresentation, 'icon_presentation'],
    [!hasNotes, 'icon_notes'],
    [isDemoUser || settings.hideUpload, 'btnUploadTopicImage', 'btnUploadMapPattern', 'btnUploadMapImage'],
    [isDemoUser || !settings.imageEdit, 'btnEditMapPattern', 'btnEditMapImage'],
    [!settings.textToSpeech, 'icon_speaker'],
    // "Edit" is for touch screens, where there may be no keyboard to cut, copy, paste and delete with.
    [!device.takesTouches, 'dots'],
    [device.isMobile, 'hamb_keys'],
    // The guided tour begins in a new map of the service.
    [settings.standsAlone || !settings.web || isForReading(settings), 'hamb_tour'],
    [isForReading(settings), 'undo', 'redo'],
    // Those who can edit have this in the presentation bar.
    [!isForReading(settings), 'play_creation'],
    // An exported page has no list of maps, no place for other maps, and only the pictures that it carries.
    [
      settings.standsAlone,
      'close',
      'hamb_open',
      'hamb_import',
      'hamb_save_and_back',
      'exportHtml',
      'exportFreeHtml',
    ],
    // The service makes the file.
    [settings.standsAlone || !settings.web, 'exportMap'],
    [settings.standsAlone, 'icon_library', 'icon_photos', 'icon_photos_2d'],
    [!settings.standsAlone || isForReading(settings), 'save_copy'],
  ];
  return rules.flatMap(([applies, ...controls]) => (applies ? controls : []));
}
