/** The interaction states by name. States enter each other by name, so none has to import another (see `InteractionState.go`). */
import { AfterTouchReleaseState } from '../states/afterTouchReleaseState.ts';
import { CollapseTopicInteractionState } from '../states/collapseTopicInteractionState.ts';
import { DragControlPointState } from '../states/dragControlPointState.ts';
import { DragCreateRelationshipState } from '../states/dragCreateRelationshipState.ts';
import { DragCreateTopicState } from '../states/dragCreateTopicState.ts';
import { DragMenuOptionsState } from '../states/dragMenuOptionsState.ts';
import { DragTopicState } from '../states/dragTopicState.ts';
import { ForMultiPanMapState } from '../states/forMultiPanMapState.ts';
import { HoverCreateRelationshipState } from '../states/hoverCreateRelationshipState.ts';
import { IdleState } from '../states/idleState.ts';
import { LookupMenuState } from '../states/lookupMenuState.ts';
import { MultiDragTopicsState } from '../states/multiDragTopicsState.ts';
import { MultiSelectionState } from '../states/multiSelectionState.ts';
import { MultiSimplePanMapState } from '../states/multiSimplePanMapState.ts';
import { MultiSimpleSelectState } from '../states/multiSimpleSelectState.ts';
import { PanMapState } from '../states/panMapState.ts';
import { PinchToZoomState } from '../states/pinchToZoomState.ts';
import {
  ForMultiPrePanMapState,
  MultiPreDragTopicsState,
  MultiSimplePrePanMapState,
  PreDragCreateRelationshipState,
  PreDragCreateTopicState,
  PreDragMenuOptionsState,
  PreDragTopicState,
  PrePanMapState,
} from '../states/preDragStates.ts';
import { QuickMenuInteractionState } from '../states/quickMenuInteractionState.ts';
import { ReParentMenuState } from '../states/reParentMenuState.ts';
import { ResizeImageState } from '../states/resizeImageState.ts';
import { SelectionRectangleState } from '../states/selectionRectangleState.ts';
import { TieMenuInteractionState } from '../states/tieMenuInteractionState.ts';
import { UserInputMenuState } from '../states/userInputMenuState.ts';
import { BlockedState } from './blockedState.ts';
import type { LaterStates } from './laterStates.ts';
import type { TypedState } from './stateMachine.ts';

export const STATES = {
  BlockedState,
  AfterTouchReleaseState,
  LookupMenuState,
  CollapseTopicInteractionState,
  DragControlPointState,
  DragCreateRelationshipState,
  DragCreateTopicState,
  DragMenuOptionsState,
  DragTopicState,
  HoverCreateRelationshipState,
  IdleState,
  MultiDragTopicsState,
  MultiPreDragTopicsState,
  PreDragCreateRelationshipState,
  PreDragCreateTopicState,
  PreDragMenuOptionsState,
  PreDragTopicState,
  QuickMenuInteractionState,
  ReParentMenuState,
  ResizeImageState,
  SelectionRectangleState,
  TieMenuInteractionState,
  ForMultiPanMapState,
  ForMultiPrePanMapState,
  MultiSelectionState,
  MultiSimplePanMapState,
  MultiSimplePrePanMapState,
  MultiSimpleSelectState,
  PanMapState,
  PrePanMapState,
  PinchToZoomState,
  UserInputMenuState,
} satisfies Record<string, new (...args: never[]) => TypedState>;

type OwnStates = typeof STATES;

/** A function type for each state, with its constructor's arguments; includes the states of later folders. */
export type States = {
  [N in keyof OwnStates]: (...args: ConstructorParameters<OwnStates[N]>) => TypedState;
} & LaterStates;
