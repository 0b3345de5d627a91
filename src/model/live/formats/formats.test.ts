/*
 * Runs the format commands on a styled map and looks at the recorded steps, the values in the
 * model and what the screen shows. The table `COMMANDS` feeds the first two tests, one for the
 * shape of the step and one for undo and for other copies of the map. The tests after it move the
 * clock with `frames.run`, because a value changes in the model at once but on the screen only in
 * the course of an animation. The last ones cover the style for the next new relationship,
 * clearing, and values that subtopics inherit.
 */
import { expect, test } from 'vitest';
import { Size } from '../../../foundation/geometry/point.ts';
import { EditCheck } from '../../../history/testing/checkEdit.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import {
  BoundaryShape,
  EndpointShape,
  ImagePosition,
  PenPattern,
  PenWidth,
  RelationshipShape,
  TieShape,
  TopicShape,
} from '../../properties/enums.ts';
import { FONT_FORMAT_NAMES } from '../../properties/fontFormats.ts';
import { changeLink, writeNote } from '../commands/notesAndLinks.ts';
import type { MindMap } from '../map.ts';
import { selectAll, selectionAdd, selectionClear, selectOnly } from '../selection.ts';
import { NextRelationshipStyle } from '../styles/nextRelationshipStyle.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { styledMap } from '../testing/styledMap.ts';
import { clearSelectedFormats, clearTextFormating } from './clearFormats.ts';
import * as formats from './formats.ts';

type Command = (map: MindMap) => void;

/** Each with its kind of edit, and the properties that it records on topics, relationships and boundaries. */
const COMMANDS: readonly [name: string, command: Command, kind: number, properties: readonly number[]][] = [
  ['font name', (map) => formats.fontCommands.changeFontName(map, 'Georgia'), 1012, [1012]],
  ['font size', (map) => formats.fontCommands.changeFontSize(map, 30), 1013, [1013]],
  ['bold', (map) => formats.fontCommands.changeFontBold(map, true), 1014, [1014]],
  ['italic', (map) => formats.fontCommands.changeFontItalic(map, true), 1015, [1015]],
  ['font colour', (map) => formats.changeFontColor(map, '0x123456'), 1011, [1011]],
  ['fill colour', (map) => formats.changeFillColor(map, '0x123456'), 5001, [2006, 1009]],
  ['line colour', (map) => formats.changeLineColor(map, '0x123456'), 4001, [3003, 1006, 2003]],
  ['random colour', (map) => formats.changeLineColor(map), 4001, [3003, 1006, 2003]],
  ['line width', (map) => formats.changeLineWidth(map, PenWidth.twelvePenWidth), 4002, [3004, 2004, 1007]],
  ['line pattern', (map) => formats.changeLinePattern(map, PenPattern.dashDotPenPattern), 4003, [3005, 2005]],
  ['topic shape', (map) => formats.changeTopicShape(map, TopicShape.ovalShape), 1005, [1005]],
  [
    'boundary shape',
    (map) => formats.changeBoundaryShape(map, BoundaryShape.wavesBoundaryShape),
    2002,
    [2002],
  ],
  [
    'relationship shape',
    (map) => formats.changeRelationshipShape(map, RelationshipShape.straightLineShape),
    3007,
    [3007],
  ],
  ...([formats.changeRelationshipRef1PointShape, formats.changeRelationshipRef2PointShape] as const).map(
    (command, i): (typeof COMMANDS)[number] => [
      `end ${i + 1}`,
      (map) => command(map, EndpointShape.dotRelationshipEndpoint),
      3008 + i,
      [3008 + i],
    ],
  ),
  ['tie width', (map) => formats.changeTieWidth(map, PenWidth.twelvePenWidth), 1010, [1010]],
  ['tie shape', (map) => formats.changeTieShape(map, TieShape.straightTieShape), 1017, [1017]],
  ['link', (map) => changeLink(map, 'example.org'), 1020, [1020]],
  ['icon position', (map) => formats.changeIconPosition(map, ImagePosition.imageTop), 1021, [1021]],
  ['image position', (map) => formats.changeImagePosition(map, ImagePosition.imageTop), 1022, [1022]],
  ['image size', (map) => formats.changeImageSize(map, new Size(50, 20)), 1023, [1023]],
  ['notes', (map) => writeNote(map, '<p>!</p>'), 1019, [1019]],
];

test('each command leaves one step with the changes of all selected items', () => {
  const { map, stack, frames } = openTestMap(styledMap());
  selectAll(map);
  for (const [name, command, kind, properties] of COMMANDS) {
    command(map);
    // Actions that do not change a property are left out here.
    const recorded = stack.last?.actions.flatMap((a) => ('property' in a ? [a.property.kind] : []));
    // A set keeps the order in which its values first came. So `[2006, 1009]` for the fill colour
    // also checks that boundaries are recorded before topics. The name stands on both sides to
    // tell which command failed.
    expect([name, stack.last?.kind, ...new Set(recorded)]).toEqual([name, kind, ...properties]);
    frames.run(400);
  }
  // No command may leave a second step, for instance for neighbours that had to make room.
  expect(stack.steps).toHaveLength(COMMANDS.length);
});

test('each command can be undone and redone, and reaches others, wherever it is used', () => {
  for (const [name, command] of COMMANDS) {
    // A new map for each command, so that none of them finds values that an earlier one has set.
    const check = new EditCheck(styledMap());
    selectAll(check.mine.map);
    // A command that did nothing would pass any check of undo and redo, so there must be changes.
    expect(check.run(name, ({ map }) => command(map))).not.toEqual([]);
    // Now the items have the value already, as their own and not automatically. The random colour
    // is the exception, since it is drawn anew.
    check.run(`${name} again`, ({ map }) => command(map));
    check.run(`cleared ${name}`, ({ map }) => clearSelectedFormats(map));
  }
});

test('a new look is there at once, but shows only when the old one has faded out', () => {
  const { map, topic, frames } = openTestMap(styledMap());
  // Only the parent gets selected. The child shows whether inherited values go through the same
  // fade.
  const [parent, child] = [topic('A'), topic('A1')];
  selectOnly(map, parent);
  const widths = () => [parent, child].map(({ tieWidth }) => tieWidth.getValue());
  const shown = shownOf(map);
  const before = widths();
  formats.changeTieWidth(map, PenWidth.twelvePenWidth);
  const after = widths();
  // The child's width is automatic and comes out one below that of its parent.
  expect(after).toEqual([PenWidth.twelvePenWidth, PenWidth.twelvePenWidth - 1]);
  frames.run(100);
  // At 100 the old widths are still there and fading, at 200 the new ones have replaced them, and
  // at 400 the fade is over, which `null` stands for.
  expect(shown(widths)).toEqual(before);
  expect(shown(() => child.opacities[1])).toBeLessThan(1);
  frames.run(100);
  expect(shown(widths)).toEqual(after);
  frames.run(200);
  expect(shown(() => child.opacities[1])).toBeNull();
});

test('colours blend, and the branches below follow on the way', () => {
  const { map, topic, frames } = openTestMap(styledMap());
  selectOnly(map, topic('A'));
  // Three levels of one branch, of which only the topmost is selected.
  const colors = () => ['A', 'A1', 'A11'].map((name) => topic(name).lineColor.getValue());
  const [before, shown] = [colors(), shownOf(map)];
  formats.changeLineColor(map, '0x112233');
  frames.run(100);
  const passing = shown(colors);
  // A quarter of the way through the 400 that this test runs, each level must have a colour of its
  // own between the old and the new one. A subtopic that jumped to the end would be caught here.
  for (const [i, color] of passing.entries()) expect([before[i], '0x112233']).not.toContain(color);
  // The model has had the final colour on all levels since the command returned.
  expect(colors()).toEqual(['0x112233', '0x112233', '0x112233']);
  frames.run(300);
  expect(shown(colors)).toEqual(['0x112233', '0x112233', '0x112233']);
});

test('commands in quick succession leave clean steps', () => {
  const { map, topic, stack, frames, comeToRest } = openWithHistory(styledMap());
  selectAll(map);
  const { lineColor, shape } = topic('A1');
  const look = () => [lineColor.getValue(), shape.getValue()];
  const looks = [look()];
  for (const [color, figure] of [
    ['0x111111', TopicShape.ovalShape],
    ['0x222222', TopicShape.hexagonShape],
  ] as const) {
    formats.changeLineColor(map, color);
    // Too short for the animation to end, so the next command comes while the colour is still
    // blending. What it records must be the real values and not those on the way.
    frames.run(50);
    formats.changeTopicShape(map, figure);
    frames.run(50);
    looks.push([color, figure]);
  }
  // Every look but the first took two steps, colour and shape, so two undos lead to the look
  // before. The list runs from the newest to the initial look; when that is reached, all four
  // changes are undone.
  for (const expected of looks.toReversed()) {
    comeToRest();
    expect(look()).toEqual(expected);
    stack.undo();
    // The second undo comes while the first one is still being animated.
    frames.run(50);
    stack.undo();
  }
});

test('the next new relationship takes over what relationships were given last', () => {
  const { map, topic } = openTestMap(styledMap());
  const [labelled, plain] = map.relationships;
  if (!labelled || !plain) throw new Error('The map has two relationships');
  // Tells which of the three values the style has been given; what is still automatic has not been
  // remembered.
  const changed = () => {
    const { lineColor, size, relationshipShape } = map.nextRelationshipStyle;
    return [lineColor, size, relationshipShape].map((cell) => !cell.isAutomatic());
  };
  const formatAll = () => {
    formats.changeLineColor(map, '0x123456');
    formats.fontCommands.changeFontSize(map, 20);
  };
  selectOnly(map, topic('A'));
  formatAll();
  // Topics alone teach the style nothing.
  expect(changed()).toEqual([false, false, false]);
  selectOnly(map, plain);
  formatAll();
  // The line has no label, so the font size does not apply to it and is not remembered either.
  expect(changed()).toEqual([true, false, false]);
  selectionAdd(map, labelled);
  formatAll();
  selectionClear(map);
  // Nothing is selected, yet the shape is remembered, because its format has `forNextAnyway`.
  formats.changeRelationshipShape(map, RelationshipShape.straightLineShape);
  expect(changed()).toEqual([true, true, true]);
  expect(NextRelationshipStyle.toTexts(plain)[12]).toBe('0');
});

test('clearing records every cleared value, whether it was set or not', () => {
  const { map, topic, stack } = openTestMap(styledMap());
  const [labelled, plain] = map.relationships;
  const [boundary] = map.boundaries;
  const counts = [topic('A'), labelled, plain, boundary].map((item) => {
    selectOnly(map, item ?? null);
    // The second command finds text formats that the first has just cleared, and still records
    // each of them.
    return [clearSelectedFormats, clearTextFormating].map((clear) => {
      clear(map);
      return stack.last?.actions.length;
    });
  });
  const font = FONT_FORMAT_NAMES.length;
  // One row per item, with all formats first and text formats second. For the line without a label
  // and for the boundary the second step is there, but empty.
  expect(counts).toEqual([
    [8 + font, 1 + font],
    [7 + font, 1 + font],
    [7 + font, 0],
    [5, 0],
  ]);
});

test('subtopics follow a tie width that the user chooses, even if the topic had it already, until it is undone', () => {
  const check = new EditCheck(styledMap());
  const { map, topic } = check.mine;
  selectOnly(map, topic('A'));
  // The number stays the same, but subtopics also depend on whether their parent's width is
  // automatic. So choosing it must be recorded and must reach them.
  const changes = check.run('same tie width', () =>
    formats.changeTieWidth(map, topic('A').tieWidth.getValue()),
  );
  expect(changes).not.toEqual([]);
});
