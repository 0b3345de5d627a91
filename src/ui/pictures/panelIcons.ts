/** The icons of the panels, which load later than the page; among them the shapes, ties, lines and ends that they offer. */
import { inRem } from '../../foundation/colors/look.ts';
import { CHOICE_PICTURES, type ChoicePicture } from './choicePictures.ts';
import { eachWithIcon, type IconName, icon, outlined } from './pageIcons.ts';
import { PANEL_OUTLINES } from './panelOutlines.ts';

type OutlineName = keyof typeof PANEL_OUTLINES;
type FigureName = keyof typeof CHOICE_PICTURES;
export type PanelIconName = IconName | OutlineName | FigureName;

const FIGURE_BODY = '#f4f6f8';
const FIGURE_PEN = 1.6;

const isOutline = (name: string): name is OutlineName => name in PANEL_OUTLINES;
const isFigure = (name: string): name is FigureName => name in CHOICE_PICTURES;

/** The icon's markup; it takes the colour of the text around it. */
export function panelIcon(name: PanelIconName): string {
  if (isFigure(name)) return figure(CHOICE_PICTURES[name]);
  return isOutline(name) ? outlined(PANEL_OUTLINES[name]) : icon(name);
}

function figure({ body, line, solid, dash }: ChoicePicture): string {
  const dashes = dash ? ` stroke-dasharray="${dash}"` : '';
  return (
    `<svg viewBox="0 0 36 32" width="${inRem(36)}" height="${inRem(32)}" aria-hidden="true" fill="none" stroke="currentColor" ` +
    `stroke-width="${FIGURE_PEN}" stroke-linecap="round" stroke-linejoin="round">` +
    (body ? `<path fill="${FIGURE_BODY}" d="${body}"/>` : '') +
    (line ? `<path d="${line}"${dashes}/>` : '') +
    (solid ? `<path fill="currentColor" d="${solid}"/>` : '') +
    '</svg>'
  );
}

/** Adds the icons that were missing until this module had loaded. */
export function drawPanelIcons(root: HTMLElement): void {
  eachWithIcon(root, (element, name) => {
    if (isOutline(name) || isFigure(name)) element.insertAdjacentHTML('afterbegin', panelIcon(name));
  });
}
