/** How each kind of edit shows when its change record is played. */
import { EditKind } from './edits.ts';
import { FONT_FORMAT_NAMES, FONT_FORMATS } from './fontFormats.ts';

/** The digits stand for fill, tie, outline, selection mark and text: those with a 1 fade. */
export enum AnimationType {
  none = 0,
  alphaIn = 1,
  alphaOut = 2,
  color = 3,
  position = 4,
  fadeOutFadeIn = 5,
  fadeOutFadeIn_01000 = 6,
  fadeOutFadeIn_00110 = 7,
  fadeOutFadeIn_00001 = 8,
  topicImage = 20,
  topicIcons = 21,
}

const ANIMATIONS: readonly (readonly [AnimationType, readonly number[]])[] = [
  [AnimationType.alphaIn, [104, 164, 181, 184, 185]],
  [AnimationType.alphaOut, [124, 144, 182, 183, 186]],
  [AnimationType.color, [1006, 1009, 1011, 2003, 2006, 3003, 3006, 4001, 5001]],
  [AnimationType.position, [197, 198]],
  [AnimationType.fadeOutFadeIn, [187, 188, 193, 194, 1005, 2002, 3007]],
  [AnimationType.fadeOutFadeIn_01000, [1010, 1017]],
  [AnimationType.fadeOutFadeIn_00110, [1007, 1008, 2004, 2005, 3004, 3005, 3008, 3009, 4002, 4003]],
  [AnimationType.fadeOutFadeIn_00001, FONT_FORMAT_NAMES.map((name) => EditKind[FONT_FORMATS[name].edit])],
  [AnimationType.topicImage, [1018]],
  [AnimationType.topicIcons, [225, 226, 227, 228, 229, 230]],
];

const BY_KIND = new Map(ANIMATIONS.flatMap(([animation, kinds]) => kinds.map((kind) => [kind, animation])));

export const toAnimateType = (kind: number): AnimationType => BY_KIND.get(kind) ?? AnimationType.none;

const oneOf =
  (...kinds: number[]) =>
  (kind: number): boolean =>
    kinds.includes(kind);

export const isClearingFormats = oneOf(
  EditKind.method_Clear_TextNode_TextFormating,
  EditKind.method_Revise_TextNode_TextFormating,
  EditKind.method_Clear_Selected_Formats,
  EditKind.method_Revise_Selected_Formats,
);
/** Several topics are created in one step, or deleted again by undo. */
export const isMultiCreateTopics = oneOf(
  EditKind.method_Create_MultiTopics,
  EditKind.method_DeleteCreated_MultiTopics,
);
/** Of a single topic. */
export const isNormalMove = oneOf(
  EditKind.method_Switch_Topic_Position,
  EditKind.method_SwitchBack_Topic_Position,
);
/** In other edits, boundaries only follow what happens to their topics. */
export const isNormalSwitchBoundaryParents = oneOf(
  EditKind.method_Switch_Boundary_Parents,
  EditKind.method_SwitchBack_Boundary_Parents,
);
/** The user has chosen a line colour. In other edits it follows from something else. */
export const isNormalLineColor = oneOf(EditKind.property_Change_Line_lineColor);
