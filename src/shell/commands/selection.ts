/** What is selected, and what there is to choose from. */
import { isBoundary, isRelationship, isTopic } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Editor } from '../editor.ts';
import {
  menuBG_States,
  menuFont_States,
  menuImage_States,
  menuLine_States,
  menuShapes_States,
} from '../records/menuStates.ts';
import { selectionStates } from '../records/selectionState.ts';
import type { Commands } from './commandTypes.ts';

/** Only the item that was selected last counts. */
const lastId = (isKind: typeof isTopic | typeof isBoundary | typeof isRelationship) => (map: PMapDocument) =>
  isKind(map.lastSelected) ? map.lastSelected.guID : null;

export const selectionCommands = ({ controller, ports: { library, styles }, settings }: Editor) =>
  ({
    getLastSelectedTopicID: lastId(isTopic),
    getLastSelectedBoundaryID: lastId(isBoundary),
    getLastSelectedRelationshipID: lastId(isRelationship),
    getSelectedItemID: (map) => map.lastSelected?.guID ?? null,
    hasSelectedTopic: (map) => map.selectedItems.some(isTopic),
    hasSelectedBoundary: (map) => map.selectedItems.some(isBoundary),
    hasSelectedRelationship: (map) => map.selectedItems.some(isRelationship),
    getCustomProperties: (map) => map.lastSelectedTopic?.customizeProperties.simpleCustomProperties() ?? [],
    getSelectionStates: selectionStates,
    getMenuShapes_States: menuShapes_States,
    getMenuLine_States: menuLine_States,
    getMenuFont_States: menuFont_States,
    getMenuImage_States: menuImage_States,
    getMenuBG_States: () => menuBG_States(controller.activeMap, settings),

    getGroupedImages: () => library.getGroupedImages(),
    getGroupedBackgroundImages: () => library.getGroupedBackgroundImages(),
    getGroupedIcons: () => library.getGroupedIcons(),
    getMapStyles: () => styles.getStyles(),
  }) satisfies Partial<Commands>;
