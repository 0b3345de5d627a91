import { isForReading } from '../../foundation/settings.ts';
import { buildRowLists } from '../choices/rows.ts';
import { colorPanel } from '../colors/colorPanel.ts';
import type { ColorPickers } from '../colors/pickers.ts';
import { byId } from '../dom.ts';
import { connectUploads } from '../files/uploads.ts';
import { listLinks } from '../links/linkList.ts';
import { LinksPanel } from '../links/linksPanel.ts';
import { NotesPanel } from '../notes/notesPanel.ts';
import type { PageActions } from '../pageActions.ts';
import { drawPanelIcons } from '../pictures/panelIcons.ts';
import { buildSpeechPanel } from '../speech/speechPanel.ts';
import { buildFontPanel } from './fontPanel.ts';
import { buildMapPicturesPanel } from './mapPicturesPanel.ts';
import type { Opener } from './openings.ts';
import type { Panels, Prepare } from './panels.ts';
import { buildStylePanels } from './stylePanels.ts';
import { buildThemePanel } from './themePanel.ts';
import { buildTopicPicturesPanel } from './topicPicturesPanel.ts';

export interface LaterPanelsParts {
  readonly colors: ColorPickers;
  returnFocusToMap(): void;
}

/** Nobody needs these before a map shows, so they load after it: see `panelLoader.ts`. */
export function buildLaterPanels(
  page: PageActions,
  panels: Panels,
  { colors, returnFocusToMap }: LaterPanelsParts,
) {
  const mapPictures = buildMapPicturesPanel(panels);
  const notes = new NotesPanel(page, panels);
  const prepare: Partial<Record<Opener, Prepare>> = {
    ...buildRowLists(panels),
    ...buildStylePanels(panels, colors),
    icon_font: buildFontPanel(panels, colors, returnFocusToMap),
    icon_themes: buildThemePanel(panels),
    icon_library: buildTopicPicturesPanel(panels),
    icon_photos: mapPictures,
    icon_photos_2d: mapPictures,
    icon_link: isForReading(page.settings) ? listLinks : new LinksPanel(page, panels).prepare,
    icon_notes: notes.prepare,
    icon_speaker: buildSpeechPanel(page, panels),
  };
  colors.makePanel = colorPanel;
  connectUploads(page);
  drawPanelIcons(byId('controls'));
  return { prepare, notes };
}
