/** The panel that gives the selected topics an image and icons. */
import { iconsInWords } from '../../model/records/pictureWords.ts';
import { backend } from '../backend.ts';
import { ButtonRow } from '../choices/buttonRow.ts';
import { areSeveralSelected } from '../choices/severalSelected.ts';
import { byId, onClick, show } from '../dom.ts';
import type { Panels, Prepare } from './panels.ts';
import { PictureGrid } from './pictureGrid.ts';
import { connectTabs } from './tabs.ts';

/** Sent in place of a picture's id to remove the picture. */
export const NO_PICTURE = '00000000-0000-0000-0000-000000000000';

/**
 * Builds the controls once and returns the function that prepares the panel for each opening.
 * `sending` can name `refresh` before it is declared, because that runs only after an action, when
 * the grids and rows exist.
 */
export function buildTopicPicturesPanel(panels: Panels): Prepare {
  /** Wraps a control's action, so that all controls are updated after it. */
  const sending =
    <A extends unknown[]>(send: (...values: A) => void) =>
    (...values: A) => {
      send(...values);
      refresh();
    };

  const images = new PictureGrid({
    holder: 'topic_image_library_container',
    kind: 'img',
    // Handed over as a function, because the grid asks for its pictures only when it is built.
    groups: () => backend.getGroupedImages(),
    choose: sending((id) => backend.changeTopicImage(id)),
  });
  const icons = new PictureGrid({
    holder: 'topic_icon_library_container',
    kind: 'ico',
    groups: () => iconsInWords(backend.getGroupedIcons()),
    // A topic that has the icon already loses it.
    choose: sending((id) => backend.addIcon(id)),
  });
  const imagePlace = new ButtonRow(
    'topic_image_overlay_align',
    (value) => backend.changeImagePosition(value),
    areSeveralSelected,
  );
  const iconPlace = new ButtonRow(
    'topic_ico_overlay_align',
    (value) => backend.changeIconPosition(value),
    areSeveralSelected,
  );

  onClick(
    'btnRemoveTopicImage',
    sending(() => backend.changeTopicImage(NO_PICTURE)),
  );
  onClick(
    'btnRemoveLastIcon',
    sending(() => backend.removeOneIcon()),
  );
  onClick(
    'btnRemoveAllIcons',
    sending(() => backend.removeAllIcons()),
  );

  // Reads the state once and sets all controls from it, so that they agree with each other.
  function refresh(): void {
    const state = backend.getMenuImage_States();
    images.mark([state.imguid]);
    // Without an image no place is marked, whatever `imgpos` says.
    imagePlace.show(state.hasimg ? state.imgpos : undefined);
    show('btnRemoveTopicImage', state.hasimg);

    const hasIcons = state.icons > 0;
    icons.mark(state.icoGuids);
    iconPlace.show(hasIcons ? state.icopos : undefined);
    // Hidden and disabled are separate: a single topic without icons shows this button, but
    // disabled; two topics with icons hide it.
    show('btnRemoveLastIcon', state.topicsCount === 1);
    for (const id of ['btnRemoveLastIcon', 'btnRemoveAllIcons']) {
      (byId(id) as HTMLButtonElement).disabled = !hasIcons;
    }
  }

  // Both grids can be asked, since a grid that is out of sight returns at once. The one in sight
  // is built if need be and scrolled to its current picture.
  const openGrid = () => {
    images.open();
    icons.open();
  };
  connectTabs('topic_image_library_tabs', openGrid);
  // A grid can't be built or scrolled before it is seen, so this waits for the opening and is not
  // part of the preparation below.
  panels.whenOpened('topic_image_library_panel', openGrid);
  return () => {
    if (!backend.hasSelectedTopic()) return false;
    refresh();
    return true;
  };
}
