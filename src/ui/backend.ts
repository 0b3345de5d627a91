/**
 * Typed access to the core's global entry points. Names and arguments come from the core's own table; this file adds the types
 * of the answers that the page uses. Each function is looked up when it is called, since the core replaces them as it starts.
 */
import type { PictureGroup } from '../model/live/pictures/pictureLibrary.ts';
import type { ArgumentKind } from '../shell/entryPoints/arguments.ts';
import type { ENTRY_POINTS, EntryPointName } from '../shell/entryPoints/entryPoints.ts';
import type { NamedCalls } from '../shell/entryPoints/namedCalls.ts';
import type { DroppedByDiscard } from '../shell/maps/mainController.ts';
import type {
  BackgroundState,
  FontState,
  ImageState,
  LineState,
  MapStyleEntry,
  SelectionNotice,
  ShapeState,
} from './selectionRecords.ts';

interface Answers {
  coreSaveMap: string;
  coreSaveStyle: string;
  stackIsOnZero: boolean;
  keepsUnsaved: boolean;
  droppedByDiscard: DroppedByDiscard;
  isDemoUser: boolean;
  isAnonymousUser: boolean;
  getActiveMapKey: string | null;
  getActiveMapInstanceId: string | null;
  getActiveMapName: string | null;
  getActiveMapSuggestedName: string | null;
  getNewGuid: string;

  getSelectedItemID: string | null;
  getLastSelectedTopicID: string | null;
  hasSelectedTopic: boolean;
  hasSelectedRelationship: boolean;
  getSelectionStates: SelectionNotice;
  getMenuShapes_States: ShapeState;
  getMenuLine_States: LineState;
  getMenuFont_States: FontState;
  getMenuImage_States: ImageState;
  getMenuBG_States: BackgroundState;
  /** HTML. */
  getValueForNotes: string | null;
  getValueForLinks: string | null;

  getMapStyles: readonly MapStyleEntry[];
  getGroupedImages: readonly PictureGroup[];
  getGroupedIcons: readonly PictureGroup[];
  getGroupedBackgroundImages: readonly PictureGroup[];

  /** What to read aloud. */
  playAudio: string;
}

/** How arguments are passed: as text, also numbers and flags, except for `truth`. `real`, the size of a picture, is optional. */
type Sent<A extends readonly ArgumentKind[]> = A extends readonly [
  infer K,
  ...infer Others extends ArgumentKind[],
]
  ? K extends 'real'
    ? [value?: string, ...Sent<Others>]
    : [value: K extends 'truth' ? boolean : string, ...Sent<Others>]
  : [];

type Table = typeof ENTRY_POINTS;

type Plain = {
  readonly [N in Exclude<EntryPointName, 'function'>]: (
    ...values: Sent<Table[N]['args']>
  ) => N extends keyof Answers ? Answers[N] : void;
};

interface NoAnswer {
  readonly ok: 0 | -1;
}

type Answer<N extends keyof NamedCalls> = { readonly ok: 1 } & NonNullable<ReturnType<NamedCalls[N]>>;

export interface Backend extends Plain {
  /** Calls something by name that has no entry point of its own. `ok` is 1 when it had a result. */
  function<N extends keyof NamedCalls>(name: N, value: string): Answer<N> | NoAnswer;
}

// Globals have no types here; the core defines each of these functions with the types above.
const scope = globalThis as unknown as Record<string, (...values: unknown[]) => unknown>;

export const backend = new Proxy({} as Backend, {
  get:
    (_, name: string) =>
    (...values: unknown[]) =>
      scope[`orvella_backend_${name}`]?.(...values),
});

/** Undefined unless a topic was selected last. */
export function selectedTopicText(): string | undefined {
  const topic = backend.function('getSelectedTopicText', '');
  return topic.ok === 1 ? topic.text : undefined;
}
