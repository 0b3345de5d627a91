/** Commands that return what is selected, and what the built-in libraries offer. */
import { isBoundary, isRelationship, isTopic } from '../../model/live/item.ts';
import type { Editor } from '../editor.ts';
import {
  menuBG_States,
  menuFont_States,
  menuImage_States,
  menuLine_States,
  menuShapes_States,
} from '../records/menuStates.ts';
import { selectionStates } from '../records/selectionState.ts';
import type { EntryPointFunctions } from './bind.ts';

export const selectionFunctions = ({ controller, ports: { library, styles }, settings }: Editor) =>
  ({
    getLastSelectedTopicID: ({ lastSelectedTopic: last }) => last?.id ?? null,
    getLastSelectedBoundaryID: ({ lastSelectedBoundary: last }) => last?.id ?? null,
    getLastSelectedRelationshipID: ({ lastSelectedRelationship: last }) => last?.id ?? null,
    getSelectedItemID: (map) => map.lastSelected?.id ?? null,
    hasSelectedTopic: (map) => map.selectedItems.some(isTopic),
    hasSelectedBoundary: (map) => map.selectedItems.some(isBoundary),
    hasSelectedRelationship: (map) => map.selectedItems.some(isRelationship),
    getCustomProperties: (map) => map.lastSelectedTopic?.propertyList.forUi() ?? [],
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
  }) satisfies Partial<EntryPointFunctions>;
