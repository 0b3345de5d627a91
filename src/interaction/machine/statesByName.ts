/** The interaction states by name. States enter each other by name, so none has to import another (see `InteractionState.go`). */
import { AfterTouchReleaseState } from '../states/afterTouchReleaseState.ts';
import { DragControlPointState } from '../states/dragControlPointState.ts';
import { DragCreateRelationshipState } from '../states/dragCreateRelationshipState.ts';
import { DragCreateTopicState } from '../states/dragCreateTopicState.ts';
import { DragMenuOptionsState } from '../states/dragMenuOptionsState.ts';
import { DragSelectionState } from '../states/dragSelectionState.ts';
import { DragTopicState } from '../states/dragTopicState.ts';
import { FoldTopicState } from '../states/foldTopicState.ts';
import { HoverCreateRelationshipState } from '../states/hoverCreateRelationshipState.ts';
import { IdleState } from '../states/idleState.ts';
import { LookupMenuState } from '../states/lookupMenuState.ts';
import { MultiSelectionPanState } from '../states/multiSelectionPanState.ts';
import { MultiSelectionState } from '../states/multiSelectionState.ts';
import { PanMapState } from '../states/panMapState.ts';
import { PinchToZoomState } from '../states/pinchToZoomState.ts';
import {
  MultiSelectionPrePanState,
  PreDragCreateRelationshipState,
  PreDragCreateTopicState,
  PreDragMenuOptionsState,
  PreDragSelectionState,
  PreDragTopicState,
  PrePanMapState,
  TouchSelectionPrePanState,
} from '../states/preDragStates.ts';
import { QuickMenuState } from '../states/quickMenuState.ts';
import { ReParentMenuState } from '../states/reParentMenuState.ts';
import { ResizeImageState } from '../states/resizeImageState.ts';
import { SelectionRectangleState } from '../states/selectionRectangleState.ts';
import { TieMenuState } from '../states/tieMenuState.ts';
import { TouchSelectionPanState } from '../states/touchSelectionPanState.ts';
import { TouchSelectionState } from '../states/touchSelectionState.ts';
import { TypingState } from '../states/typingState.ts';
import { BlockedState } from './blockedState.ts';
import type { LaterStates } from './laterStates.ts';
import type { TypedState } from './stateMachine.ts';

export const STATES = {
  BlockedState,
  AfterTouchReleaseState,
  LookupMenuState,
  FoldTopicState,
  DragControlPointState,
  DragCreateRelationshipState,
  DragCreateTopicState,
  DragMenuOptionsState,
  DragTopicState,
  HoverCreateRelationshipState,
  IdleState,
  DragSelectionState,
  PreDragSelectionState,
  PreDragCreateRelationshipState,
  PreDragCreateTopicState,
  PreDragMenuOptionsState,
  PreDragTopicState,
  QuickMenuState,
  ReParentMenuState,
  ResizeImageState,
  SelectionRectangleState,
  TieMenuState,
  MultiSelectionPanState,
  MultiSelectionPrePanState,
  MultiSelectionState,
  TouchSelectionPanState,
  TouchSelectionPrePanState,
  TouchSelectionState,
  PanMapState,
  PrePanMapState,
  PinchToZoomState,
  TypingState,
} satisfies Record<string, new (...args: never[]) => TypedState>;

type OwnStates = typeof STATES;

/** A function type for each state, with its constructor's arguments; includes the states of later folders. */
export type States = {
  [N in keyof OwnStates]: (...args: ConstructorParameters<OwnStates[N]>) => TypedState;
} & LaterStates;
