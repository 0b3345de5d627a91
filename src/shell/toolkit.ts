/** What other programs use of the editor. The build makes one module of it, `dist/toolkit/tessaly.js`. */

// Numbers, times and colours

export * from '../foundation/colors/colors.ts';
export { areEqual } from '../foundation/difference.ts';
export * from '../foundation/easing.ts';
export { sameValue } from '../foundation/geometry/coordinates.ts';
export * from '../foundation/geometry/numbers.ts';
export { isDue, maybeInvoke, NEVER } from '../foundation/timers.ts';

// Places, lines and figures

export * from '../foundation/geometry/bezier.ts';
export * from '../foundation/geometry/frame3d.ts';
export * from '../foundation/geometry/grid.ts';
export * from '../foundation/geometry/line.ts';
export * from '../foundation/geometry/matrix.ts';
export * from '../foundation/geometry/point.ts';
export * from '../foundation/geometry/rect.ts';
export * from '../foundation/geometry/thickness.ts';
export { ExitDirection, firstRunEnd, mergeCloseRuns } from '../shapes/connector.ts';
export { OutlinePath } from '../shapes/outlinePath.ts';
export * from '../shapes/segments.ts';
export { wideRoundedElbow } from '../shapes/ties.ts';
export * from '../shapes/topicFigures.ts';

// Stored maps, and files of other formats

export { payloadPlaceholder } from '../importExport/exportedPages/fillTemplate.ts';
export type * from '../importExport/mindMaster/model.ts';
export { readOutline } from '../importExport/outlines/outline.ts';
export { toEnumString } from '../model/properties/enumNames.ts';
export * from '../model/properties/enums.ts';
export * from '../model/properties/foreignEnums.ts';
export { CustomPropertyType, ImageKind } from '../model/properties/viewEnums.ts';
export { toCallout } from '../model/records/labels.ts';
export { lacksEnds } from '../model/records/lineRecords.ts';
export { linkMerging } from '../model/records/links.ts';
export { mapSchema } from '../model/records/mapDocument.ts';
export { fromJsonText, toJsonText } from '../model/records/schema.ts';

// Edits, as they are kept and exchanged

export { isMain, isMethod, isProperty } from '../history/changeRecords.ts';
export { joinIdAndType, joinPositionAndMoveType } from '../history/compositeValues.ts';
export * from '../history/latestChanges.ts';
export * from '../history/recordText.ts';
export * from '../model/properties/editAnimations.ts';
export * from '../model/properties/editEnums.ts';
export { EditKind, MethodId, PropertyId } from '../model/properties/edits.ts';
export { ValueType } from '../model/properties/fieldKinds.ts';
export { MoveType, NewTopicKind } from '../model/properties/viewEnums.ts';

// Opening a map: see `MapPorts` for what it needs around it

export { FrameLoop } from '../animation/frameLoop.ts';
export { Guid } from '../foundation/guid.ts';
export { createSettings } from '../foundation/settings.ts';
export { createHistory } from '../history/history.ts';
export { GlobalLibrary } from '../model/live/pictures/pictureLibrary.ts';
export { openMap } from '../model/live/storage/loadMap.ts';
export { mapRecord } from '../model/live/storage/saveMap.ts';
export { GlobalStyleLibrary } from '../model/live/styles/styleLibrary.ts';
export { pictureLibraries } from '../model/properties/library/libraries.ts';
export { styleLibrary } from '../model/properties/styles/builtInStyles.ts';

// Reading and editing an open map

export { ImportingContext } from '../importExport/importingContext.ts';
export { dataItemsSchema } from '../model/live/clipboard/clipboard.ts';
export { copyOfItems, copySelection } from '../model/live/clipboard/copyTree.ts';
export { applyPaste } from '../model/live/clipboard/paste.ts';
export { PASTE_DEFAULTS } from '../model/live/clipboard/pastePreparation.ts';
export { topicTypeOf } from '../model/live/commands/createTopics.ts';
export { changedLayouts, changeTopicStructure, layoutsOf } from '../model/live/commands/fold.ts';
export { changeLink } from '../model/live/commands/notesAndLinks.ts';
export { detach } from '../model/live/commands/reparent.ts';
export { edit, group } from '../model/live/edit.ts';
export { updateLooks } from '../model/live/formats/mapStyle.ts';
export { updateRootTypeAndDepth } from '../model/live/items/topicTree.ts';
export { isUpload, uploadQuery } from '../model/live/pictures/addresses.ts';
export {
  toBoundaryStyle,
  toFontStyle,
  toRelationshipStyle,
  toTopicStyle,
} from '../model/live/styles/styleExport.ts';
export { branchFromBottom, branchFromTop, breadthFirstTraversal, itemsReached } from '../model/live/walks.ts';
export { textByStyle } from '../model/properties/styleRules.ts';

// Showing a map

export { Replays } from '../presentation/replays/replays.ts';
export { Move3DEnum, MoveValues3D, Rotate3DEnum } from '../presentation/space/cameras/moveValues.ts';
export { CanvasPen, fillRing } from '../view2d/canvas/canvasPen.ts';
export { dataUrlOf, PictureStore } from '../view2d/canvas/pictureStore.ts';
export { TextMeasurer } from '../view2d/canvas/textMeasurer.ts';
export { drawHandles } from '../view2d/items/drawRelationship.ts';
export { MindMapView } from '../view2d/mapView.ts';
export { hideReaderMenu } from '../view2d/menus/readerMenu.ts';
export { findInTieMenuZone } from '../view2d/menus/tieMenu.ts';
export { drawInfo } from '../view2d/tour/tourVeil.ts';

// The services behind the editor

export {
  createRequest,
  detailsOf,
  type SpiderEdge,
  type SpiderResponse,
} from '../importExport/web/records.ts';
export { MapIdentity } from './maps/identity.ts';
export { Location } from './maps/navigator.ts';
export { PageFlow } from './maps/route.ts';
export { speech } from './maps/service/graphs.ts';
