/*
 * Checks that texts keep their widths on computers that lack a font. One test wraps a long text in
 * a map and counts its lines, the other measures directly with font names that a canvas may
 * refuse.
 */
import { expect, test } from 'vitest';
import { fontCommands } from '../../model/live/formats/formats.ts';
import { select } from '../../model/live/testing/commands.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { TextMeasurer } from './textMeasurer.ts';

const TEXT =
  'We want to leave early, so that we are at the lake before noon. Ben and Mara take the tent, the stove and both boats. ' +
  'Everybody else comes by train and walks from the station, which takes half an hour. In the evening we cook what we have ' +
  'caught, or noodles. On Sunday we clean up, take the path round the lake, and are home again for supper. Whoever wants to ' +
  'stay longer can do so, but has to bring back the keys on Monday.';

// The numbers of lines are those with the original font.
test.each([
  { name: 'Arial', bold: false, count: 11 },
  { name: 'Verdana', bold: false, count: 13 },
  { name: 'Georgia', bold: true, count: 13 },
  { name: 'Tahoma', bold: true, count: 13 },
])('a text has as many lines where its font is not there: $name', ({ name, bold, count }) => {
  const { map, topic } = openTestMap('C\n  A');
  // Comes before the font and the text are set, so that the lines are wrapped with this measurer.
  Object.assign(map.ports, { measurer: new TextMeasurer() });
  select(map, 'A');
  fontCommands.changeFontName(map, name);
  fontCommands.changeFontBold(map, bold);
  fontCommands.changeFontSize(map, 12);
  topic('A').text.setValue(TEXT);
  // By the table of widths, Verdana is 40.4 / 35.1 = 1.15 times as wide as Arial, which fits 13
  // lines against 11.
  expect(topic('A').box.measures.lines).toHaveLength(count);
});

test.each(['8bit Wonder', 'Calibri (Body)', `Ada's "own"`, ''])(
  'a font is never taken for the one before it: %j',
  (name) => {
    const measurer = new TextMeasurer();
    const usual = measurer.measureWidth(TEXT, '12px Arial');
    // Leaves a much larger font behind. If the next name were ignored, the width would come out
    // far above `usual`.
    measurer.measureWidth(TEXT, '80px Arial');
    expect(measurer.measureWidth(TEXT, `12px ${name}`)).toBe(usual);
  },
);
