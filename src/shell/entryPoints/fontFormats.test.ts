import { expect, test } from 'vitest';
import { defined } from '../../foundation/testing/defined.ts';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { clearTextFormating } from '../../model/live/formats/clearFormats.ts';
import { fontCommands } from '../../model/live/formats/formats.ts';
import type { MindMap } from '../../model/live/map.ts';
import { select } from '../../model/live/testing/commands.ts';
import { FONT_FORMAT_NAMES, FONT_FORMATS } from '../../model/properties/fontFormats.ts';
import type { Pen } from '../../view2d/canvas/pen.ts';
import { drawRelationship } from '../../view2d/items/drawRelationship.ts';
import { drawTopic } from '../../view2d/items/drawTopic.ts';

/** All that is drawn, call by call. */
function drawn(draw: (pen: Pen) => void): string {
  const calls: string[] = [];
  const record =
    (_: object, name: string) =>
    (...args: unknown[]) =>
      calls.push(`${name} ${JSON.stringify(args)}`);
  draw(new Proxy<Pen>({} as Pen, { get: record }));
  return calls.join('\n');
}

test.each(FONT_FORMAT_NAMES)('the %s of a text shows, can be undone, and goes with its formats', (name) => {
  const { map, topic, stack } = openWithHistory('C\n  A\n  B');
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  line.textNode.text.setValue('why');
  select(map, 'A', line);
  const looks = () => [
    drawn((pen) => drawTopic(pen, topic('A'))),
    drawn((pen) => drawRelationship(pen, line)),
  ];
  const before = looks();
  const fonts = [topic('A').font, line.textNode.font];
  const others = { string: 'Courier', number: 33, boolean: true };
  const kind = typeof fonts[0]?.[name].getValue() as keyof typeof others;
  const commands: Readonly<Record<string, (map: MindMap, ...args: never[]) => unknown>> = fontCommands;
  commands[FONT_FORMATS[name].entryPoint]?.(map, others[kind] as never);
  const formatted = looks();
  for (const [i, look] of formatted.entries()) expect(look).not.toBe(before[i]);
  stack.undo();
  expect(looks()).toEqual(before);
  stack.redo();
  expect(looks()).toEqual(formatted);
  clearTextFormating(map);
  expect(fonts.map((font) => font[name].isAutomatic())).toEqual([true, true]);
});
