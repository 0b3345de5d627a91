/** What a click on a plain command does. */
import { backend } from '../backend.ts';

export interface ToolCommand {
  run(): void;
  /** The interaction on the map ends first; the other entry points do that themselves. */
  readonly quits?: true;
  /** Closes its panel; before it acts, since a new topic may open the text box at once. */
  readonly closes?: true | 'mobile';
}

export const COMMANDS: Readonly<Record<string, ToolCommand>> = {
  icon_floating: { run: () => backend.addFloating(), quits: true },
  icon_callout: { run: () => backend.addCallout(), quits: true },
  icon_relationship: { run: () => backend.addRelationship(), quits: true },
  icon_boundary: { run: () => backend.addBoundary(), quits: true },

  zoom_minus: { run: () => backend.viewZoom('-1') },
  zoom_plus: { run: () => backend.viewZoom('1') },
  fit_center: { run: () => backend.viewReset() },
  undo: { run: () => backend.undo() },
  redo: { run: () => backend.redo() },

  'sub-topic': { run: () => backend.addTopic(), closes: true },
  'floating-topic': { run: () => backend.addFloating(), closes: true },
  'sibling-topic': { run: () => backend.addSibling(), closes: true },
  'callout-topic': { run: () => backend.addCallout(), closes: true },
  // The map waits for the other end, which a phone would hide under the panel.
  'relationship-topic': { run: () => backend.addRelationship(), closes: 'mobile' },
  'boundary-topic': { run: () => backend.addBoundary(), closes: true },

  dots_cut: { run: () => backend.cutSelected(), closes: true },
  dots_copy: { run: () => backend.copySelected(), closes: true },
  dots_paste: { run: () => backend.pasteSelected(), closes: true },
  dots_delete: { run: () => backend.deleteSelected(), closes: true },

  clear_transform: { run: () => backend.viewResetSkewRotate() },
  rotate_left: { run: () => backend.viewRotate('15') },
  rotate_right: { run: () => backend.viewRotate('-15') },
  skew_left: { run: () => backend.viewSkewX('200') },
  skew_right: { run: () => backend.viewSkewX('-200') },
};
