/** Icons of the page as ready SVG markup, named after the control that they stand on. Those in panels are `panelIcons`. */
import { inRem, look } from '../../foundation/colors/look.ts';
import { TOOL_OUTLINES } from './toolOutlines.ts';

export type IconName = keyof typeof TOOL_OUTLINES;

/** The size of the outlines' box. Lines are drawn so wide there that they have the width `look.iconStroke` at the icon's size. */
const BOX = 24;
const SIZE = inRem(look.iconSize);
const PEN = ((look.iconStroke * BOX) / look.iconSize).toFixed(2);

/** The icon's markup; it takes the colour of the text around it. */
export const icon = (name: IconName): string => outlined(TOOL_OUTLINES[name]);

export function outlined(outline: string): string {
  return (
    `<svg viewBox="0 0 ${BOX} ${BOX}" width="${SIZE}" height="${SIZE}" aria-hidden="true" fill="none" ` +
    `stroke="currentColor" stroke-width="${PEN}" stroke-linecap="round" stroke-linejoin="round"><path d="${outline}"/></svg>`
  );
}

const isIconName = (name: string): name is IconName => name in TOOL_OUTLINES;

/** Calls `draw` for each control with the name of its icon: that in `data-icon`, or else the control's id. */
export function eachWithIcon(root: HTMLElement, draw: (element: HTMLElement, name: string) => void): void {
  for (const element of root.querySelectorAll<HTMLElement>('.tool, .row, .button'))
    draw(element, element.dataset.icon ?? element.id);
}

export function drawIcons(root: HTMLElement): void {
  eachWithIcon(root, (element, name) => {
    if (isIconName(name)) element.insertAdjacentHTML('afterbegin', icon(name));
    if (element.matches('.opens')) {
      element.insertAdjacentHTML(
        'beforeend',
        icon('chevron_right').replace('<svg ', '<svg class="chevron" '),
      );
    }
  });
}
