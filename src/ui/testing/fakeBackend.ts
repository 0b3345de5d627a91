/** A fake core for tests: returns state records for a chosen selection, and notes every call. */
import { FONT_FORMAT_NAMES, FONT_FORMATS } from '../../model/properties/fontFormats.ts';
import { type EntryPointName, entryPoints, globalName } from '../../shell/entryPoints/entryPoints.ts';
import type { Ui } from '../hooks.ts';
import type { SelectionNotice } from '../selectionRecords.ts';

interface Selected {
  readonly topics?: number;
  readonly boundaries?: number;
  readonly relationships?: number;
  /** A central or floating topic. */
  readonly isRoot?: boolean;
  readonly hasLabel?: boolean;
}

/**
 * Derives all flags from the three counts, so that they can't contradict each other. One topic and
 * one relationship, for example, give a count of 2 and a diverse selection, but no new boundary or
 * relationship.
 */
function describe({
  topics = 0,
  boundaries = 0,
  relationships = 0,
  isRoot,
  hasLabel,
}: Selected): SelectionNotice {
  const count = topics + boundaries + relationships;
  const [hasTopics, hasBoundaries, hasRelationships] = [topics > 0, boundaries > 0, relationships > 0];
  const onlyTopics = hasTopics && !hasBoundaries && !hasRelationships;
  return {
    onlyMap: count === 0,
    count,
    hasItems: count > 0,
    onlyTopics,
    onlyBoundaries: hasBoundaries && !hasTopics && !hasRelationships,
    onlyRelationships: hasRelationships && !hasTopics && !hasBoundaries,
    onlyRelationshipsOrBoundaries: (hasRelationships || hasBoundaries) && !hasTopics,
    onlyOneTopic: onlyTopics && topics === 1,
    onlyTopicsAndBoundaries: hasTopics && hasBoundaries && !hasRelationships,
    hasDiverseItemSelection: Number(hasTopics) + Number(hasBoundaries) + Number(hasRelationships) > 1,
    onlyOneWithTie: onlyTopics && topics === 1 && !isRoot,
    onlyOneWithoutTie: onlyTopics && topics === 1 && isRoot === true,
    canAddBoundary: onlyTopics,
    canCreateRelationship: !hasRelationships && (count === 1 || count === 2),
    canHasText: onlyTopics || (hasRelationships && !hasBoundaries && hasLabel === true),
    hasTopics,
    hasBoundaries,
    t: hasTopics,
    b: hasBoundaries,
    r: hasRelationships,
    a: count > 0,
    fill: 'F47E43',
    ...(count === 0 ? { color: 'fbfaf7ff' } : {}),
    text: 'Design',
  };
}

/**
 * The page's calls and the test meet in these two objects. Empty `calls` in place, with `length =
 * 0`, since the fake core keeps writing to the same array.
 */
export interface FakeBackend {
  /** Every call that changes something, as "name value value". */
  readonly calls: string[];
  /** What the records answer; a change command writes its value here. */
  readonly values: Record<string, string>;
  select(selected: Selected): void;
}

/** Which member of the records a command writes. */
const WRITES: { readonly [N in EntryPointName]?: string } = {
  changeTopicShape: 'ts',
  changeRelationshipShape: 'rs',
  changeBoundaryShape: 'bs',
  changeRelationshipRef1PointShape: 'ref1s',
  changeRelationshipRef2PointShape: 'ref2s',
  changeLineWidth: 'lineWidth',
  changeLinePattern: 'pattern',
  changeTieShape: 'tieType',
  changeTieWidth: 'tieWidth',
  ...Object.fromEntries(FONT_FORMAT_NAMES.map((name) => [FONT_FORMATS[name].entryPoint, name])),
  submitNotes: 'notes',
  changeLinks: 'links',
  changeTopicImage: 'imguid',
  changeImagePosition: 'imgpos',
  changeIconPosition: 'icopos',
  changeBgImage: 'bguid',
  changeBgIsTransformable: 'bgIsTransformable',
  changeBgImagePlacement: 'bgImagePlacement',
  changeBgImageTransparency: 'bgimageTransparency',
  changeFgImage: 'fguid',
};

/**
 * A value that was never set counts as no picture, and so does an id that begins with eight zeros.
 * `bguid`, `fguid` and `imguid` are unset at first, so the `has` flags start as false.
 */
const isPicture = (id = '') => id !== '' && !id.startsWith('00000000');

/**
 * Names and values count from 0: "Flags" with 4 pictures gives the values "Flags-0" to "Flags-3".
 */
const pictureGroup = (name: string, count: number) => ({
  name,
  value: name,
  items: Array.from({ length: count }, (_, index) => ({
    name: `${name}_${index}`,
    value: `${name}-${index}`,
    path: '/icon.svg',
  })),
});

/**
 * Puts a function on the global object for each entry point, replacing what an earlier page left
 * there. The page object comes through a function and is looked up anew at each `select`.
 */
export function installFakeBackend(ui: () => Ui): FakeBackend {
  const calls: string[] = [];
  // One flat store for the members of several records, so each record also carries members of the
  // others. Numbers and flags are kept as text, as in the real records.
  const values: Record<string, string> = {
    ts: '2',
    rs: '0',
    bs: '0',
    ref1s: '0',
    ref2s: '3',
    lineColor: 'F47E43',
    pattern: '0',
    lineWidth: '3',
    tieType: '0',
    tieWidth: '4',
    bold: 'false',
    italic: 'false',
    name: 'Trebuchet MS',
    size: '14',
    color: '2B3444',
    mapStyleGuid: 'style-27',
    imgpos: '2',
    icopos: '3',
    icons: '0',
    bgIsTransformable: 'true',
    bgImagePlacement: '1',
    bgimageTransparency: '0',
    mapName: 'Autumn launch',
    notes: '',
    links: '',
    unsaved: '',
    dropped: 'changes' as const,
    user: '',
  };
  let selected: Selected = {};
  // Looks at the noted calls, not at the values: once a test empties `calls`, the text counts as
  // unformatted again, though the changed font stays.
  const isFormatted = () => calls.some((call) => call.startsWith('changeFont'));
  // Entry points with an answer here are not noted in `calls`; all others become commands that
  // are.
  const answers: { readonly [N in EntryPointName]?: (...sent: unknown[]) => unknown } = {
    getSelectionStates: () => describe(selected),
    // Hands out the store itself, not a copy, so a record that the page holds on to changes with
    // later commands.
    getMenuShapes_States: () => values,
    getMenuLine_States: () => values,
    getMenuFont_States: () => ({ ...values, clearTextFormatingEnabled: isFormatted() }),
    getMenuBG_States: () => ({ ...values, hasbg: isPicture(values.bguid), hasfg: isPicture(values.fguid) }),
    // The spread comes first, so that the members after it win: `icons` turns from the text "0"
    // into the number 0.
    getMenuImage_States: () => ({
      ...values,
      topicsCount: selected.topics ?? 0,
      hasimg: isPicture(values.imguid),
      icons: Number(values.icons),
      icoGuids: [],
    }),
    getGroupedImages: () => [pictureGroup('Business', 11), pictureGroup('Root', 3)],
    getGroupedIcons: () => [pictureGroup('Flags', 4)],
    getGroupedBackgroundImages: () => [pictureGroup('Paper', 5)],
    getNewGuid: () => 'new-picture',
    getSelectedItemID: () => (describe(selected).a ? 'item' : null),
    getLastSelectedTopicID: () => (describe(selected).t ? 'topic' : null),
    // Null means that no topic is selected, while an empty text means a topic without notes.
    getValueForNotes: () => (describe(selected).t ? values.notes : null),
    getValueForLinks: () => (describe(selected).t ? values.links : null),
    // Answers a single command by its name: two selected topics give the ids "topic0" and
    // "topic1". Any other name gets `ok: 0`.
    function: (name: unknown) =>
      name === 'getSelectedTopicIDs'
        ? { ok: 1, ids: Array.from({ length: selected.topics ?? 0 }, (_, at) => `topic${at}`) }
        : { ok: 0 },
    hasSelectedTopic: () => describe(selected).t,
    hasSelectedRelationship: () => describe(selected).r,
    // The values run from "style-0" to "style-27", so the map's initial style is the last entry,
    // named "Style 28".
    getMapStyles: () =>
      Array.from({ length: 28 }, (_, index) => ({
        name: `Style ${index + 1}`,
        value: `style-${index}`,
        path: `/global/ui/themes/${index}.png`,
      })),
    // A test makes the map count as changed by writing any text to `values.unsaved`.
    stackIsOnZero: () => values.unsaved === '',
    keepsUnsaved: () => values.user === '',
    droppedByDiscard: () => values.dropped,
    isDemoUser: () => values.user === 'demo',
    isAnonymousUser: () => values.user === 'anonymous',
    getActiveMapKey: () => 'key',
    getActiveMapInstanceId: () => 'instance',
    getActiveMapName: () => values.mapName,
    getActiveMapSuggestedName: () => 'Autumn launch',
    coreSaveMap: () => '{}',
    // Listed only to keep drawing out of `calls`, where it would otherwise be noted like a
    // command.
    render: () => undefined,
  };

  /** A command: the call is noted, and the records tell what it has changed. */
  const noting =
    (name: EntryPointName) =>
    (...sent: unknown[]): void => {
      // `changeLineWidth` with 5 is noted as "changeLineWidth 5" and sets `lineWidth` to "5",
      // which the line record then tells. Without arguments, the name stands alone.
      calls.push([name, ...sent].join(' '));
      const written = WRITES[name];
      // Only the first argument is stored, as text. Commands that `WRITES` doesn't list leave the
      // values as they are.
      if (written) values[written] = String(sent[0]);
    };
  for (const [name] of entryPoints) Reflect.set(globalThis, globalName(name), answers[name] ?? noting(name));

  return {
    calls,
    values,
    select(next) {
      // Replaces the whole selection, so counts left out become 0. This comes before the notices,
      // so that a page that asks the core while it handles them already gets the new selection.
      selected = next;
      ui().onSelectionChanged({ onlyMap: true });
      ui().onSelectionChanged(describe(selected));
    },
  };
}
