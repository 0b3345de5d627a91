/** The panels that style what is selected: shapes at the top, colours and lines below. */
import { backend } from '../backend.ts';
import { type Choice, ChoiceList } from '../choices/choiceList.ts';
import { BOUNDARY_SHAPES, RELATIONSHIP_SHAPES, TIE_SHAPES, TOPIC_SHAPES } from '../choices/panelChoices.ts';
import { showRowValues } from '../choices/rows.ts';
import type { ColorPickers, PickerId } from '../colors/pickers.ts';
import { byId } from '../dom.ts';
import type { Opener, PanelId } from './openings.ts';
import type { Panels, Prepare } from './panels.ts';

/**
 * What differs between the style panels; `buildStylePanels` adds what they share.
 */
interface StylePanel {
  readonly opener: Opener;
  readonly panel: PanelId;
  readonly lineColor: PickerId;
  /**
   * Left out where there is nothing to choose but lines and colours, as for `icon_lines`.
   */
  readonly shapes?: {
    readonly holder: string;
    readonly choices: readonly Choice[];
    /**
     * Asked anew at each refresh, so that the mark follows the selection.
     */
    current(): string;
    choose(value: string): void;
  };
}

const STYLE_PANELS: readonly StylePanel[] = [
  {
    opener: 'icon_topic_shapes',
    panel: 'topic_shapes_panel',
    lineColor: 'colorPickerTopicLineColor',
    shapes: {
      holder: 'topic_shape_holder',
      choices: TOPIC_SHAPES,
      current: () => backend.getMenuShapes_States().ts,
      choose: (value) => backend.changeTopicShape(value),
    },
  },
  {
    opener: 'icon_relationship_shapes',
    panel: 'relationship_shapes_panel',
    lineColor: 'colorPickerRelationshipLineColor',
    shapes: {
      holder: 'topic_relation_holder',
      choices: RELATIONSHIP_SHAPES,
      current: () => backend.getMenuShapes_States().rs,
      choose: (value) => backend.changeRelationshipShape(value),
    },
  },
  {
    opener: 'icon_boundary_shapes',
    panel: 'boundary_shapes_panel',
    lineColor: 'colorPickerBoundaryLineColor',
    shapes: {
      holder: 'boundary_shape_holder',
      choices: BOUNDARY_SHAPES,
      current: () => backend.getMenuShapes_States().bs,
      choose: (value) => backend.changeBoundaryShape(value),
    },
  },
  {
    opener: 'icon_ties',
    panel: 'tie_style_panel',
    lineColor: 'colorPickerTieLineColor',
    shapes: {
      holder: 'tie_shape_holder',
      choices: TIE_SHAPES,
      // The shape of a tie comes with the line states, unlike the other three, which come with the
      // shape states.
      current: () => backend.getMenuLine_States().tieType,
      choose: (value) => backend.changeTieShape(value),
    },
  },
  { opener: 'icon_lines', panel: 'lines_panel', lineColor: 'colorPickerLineColor' },
];

/**
 * Builds the lists of shapes once and returns, for each opener, the function that brings its panel
 * up to date before it is shown.
 */
export function buildStylePanels(panels: Panels, colors: ColorPickers): Partial<Record<Opener, Prepare>> {
  const prepare: Partial<Record<Opener, Prepare>> = {};
  for (const { opener, panel, lineColor, shapes } of STYLE_PANELS) {
    // The spread has to come first: `holder` is an id in `shapes`, and the element found by it
    // must replace it.
    const list =
      shapes &&
      new ChoiceList({
        ...shapes,
        holder: byId(shapes.holder),
        layout: 'choices',
        chosen: () => panels.closeList(),
      });
    prepare[opener] = () => {
      // With nothing selected there is no style to show, so it answers false before it touches a
      // control.
      if (!backend.getSelectedItemID()) return false;
      list?.refresh();
      // The line states are read at each opening, since another item may be selected by then.
      colors.setColor(lineColor, backend.getMenuLine_States().lineColor);
      showRowValues(byId(panel));
      return true;
    };
  }
  return prepare;
}
