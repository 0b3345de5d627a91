/** Rows of a panel that say their current value and open a list of others. */
import { backend } from '../backend.ts';
import { byId, make } from '../dom.ts';
import type { Opener, PanelId } from '../panels/openings.ts';
import type { Panels, Prepare } from '../panels/panels.ts';
import { type Choice, ChoiceList, sampleOf, standsFor } from './choiceList.ts';
import { LINE_ENDS, PATTERNS, WIDTHS } from './panelChoices.ts';

interface ListOfRows {
  readonly panel: PanelId;
  readonly rows: readonly Opener[];
  readonly choices: readonly Choice[];
  current(): string | undefined;
  choose(value: string): void;
}

const LISTS: readonly ListOfRows[] = [
  {
    panel: 'lines_width_panel',
    rows: ['ln_width', 'topic_ln_width', 'relationship_ln_width', 'boundary_ln_width'],
    choices: WIDTHS,
    current: () => backend.getMenuLine_States().lineWidth,
    choose: (value) => backend.changeLineWidth(value),
  },
  {
    panel: 'lines_pattern_panel',
    rows: ['ln_pattern', 'relationship_ln_pattern', 'boundary_ln_pattern'],
    choices: PATTERNS,
    current: () => backend.getMenuLine_States().pattern,
    choose: (value) => backend.changeLinePattern(value),
  },
  {
    panel: 'tie_lines_width_panel',
    rows: ['tie_ln_width'],
    choices: WIDTHS,
    current: () => backend.getMenuLine_States().tieWidth,
    choose: (value) => backend.changeTieWidth(value),
  },
  {
    panel: 'relationship_begin_style_panel',
    rows: ['relationship_ln_begin_style'],
    choices: LINE_ENDS,
    current: () => backend.getMenuShapes_States().ref1s,
    choose: (value) => backend.changeRelationshipRef1PointShape(value),
  },
  {
    panel: 'relationship_end_style_panel',
    rows: ['relationship_ln_end_style'],
    choices: LINE_ENDS,
    current: () => backend.getMenuShapes_States().ref2s,
    choose: (value) => backend.changeRelationshipRef2PointShape(value),
  },
];

function showValue(row: HTMLElement, choice: Choice | undefined): void {
  let value = row.querySelector('.value');
  if (!value) {
    value = make('span', 'value');
    row.querySelector('.chevron')?.before(value);
  }
  value.replaceChildren(choice?.line ? choice.label : choice ? sampleOf(choice) : '');
  // Screen readers can't tell a picture.
  row.setAttribute('aria-description', choice && !choice.line ? choice.label : '');
}

/** Builds the lists; each is brought up to date when one of its rows opens it. */
export function buildRowLists(panels: Panels): Partial<Record<Opener, Prepare>> {
  const prepare: Partial<Record<Opener, Prepare>> = {};
  for (const { panel, rows, choices, current, choose } of LISTS) {
    const list = new ChoiceList({
      holder: byId(panel),
      layout: 'samples',
      choices,
      current,
      choose,
      chosen: (choice) => {
        if (panels.openRow) showValue(panels.openRow, choice);
        panels.closeList();
      },
    });
    for (const row of rows) {
      prepare[row] = () => {
        list.refresh();
        return true;
      };
    }
  }
  return prepare;
}

/** Lets the rows of a panel say their current values. */
export function showRowValues(panel: HTMLElement): void {
  for (const { rows, choices, current } of LISTS) {
    for (const id of rows) {
      const row = panel.querySelector<HTMLElement>(`#${id}`);
      if (row)
        showValue(
          row,
          choices.find((choice) => standsFor(choice, current())),
        );
    }
  }
}
