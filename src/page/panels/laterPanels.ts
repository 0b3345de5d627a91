/*
 * Builds the late panels and hands back, by opener, what prepares each. `LatePanels` keeps the
 * result and calls the entry of the opener that was pressed.
 */
import { isForReading } from '../../foundation/settings.ts';
import { listLinks } from '../links/linkList.ts';
import { LinksPanel } from '../links/linksPanel.ts';
import type { Page } from '../page.ts';
import { buildSpeechPanel } from '../speech/speechPanel.ts';
import { buildMapPicturesPanel } from './mapPictures.ts';
import type { Opener } from './openings.ts';
import type { Panels, Prepare } from './panels.ts';
import { buildTopicPicturesPanel } from './topicPictures.ts';

/** Nobody needs these before a map shows, so they load after it: see `latePanels.ts`. */
export function buildLaterPanels(page: Page, panels: Panels) {
  const mapPictures = buildMapPicturesPanel(panels);
  // `satisfies` checks the keys against the known openers but keeps the exact type, so
  // `LatePanels.prepare` accepts just the openers listed here.
  return {
    icon_library: buildTopicPicturesPanel(panels),
    icon_photos: mapPictures,
    icon_photos_2d: mapPictures,
    icon_link: isForReading(page.settings) ? listLinks : new LinksPanel(page, panels).prepare,
    icon_speaker: buildSpeechPanel(page, panels),
  } satisfies Partial<Record<Opener, Prepare>>;
}
