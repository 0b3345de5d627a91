/** Every icon of the page as ready SVG markup, named after the control that it stands on. */
import { inRem, look } from '../../foundation/look.ts';
import { FIGURES, type Figure } from './figures.ts';
import { TOOL_OUTLINES } from './toolOutlines.ts';

type ToolName = keyof typeof TOOL_OUTLINES;
type FigureName = keyof typeof FIGURES;
export type IconName = ToolName | FigureName;

/** The outlines' box; the pen is widened so that it comes out as wide as the look tells at the icon's size. */
const BOX = 24;
const SIZE = inRem(look.iconSize);
const PEN = ((look.iconStroke * BOX) / look.iconSize).toFixed(2);

const FIGURE_BODY = '#f4f6f8';
const FIGURE_PEN = 1.6;

/** The icon's markup; it takes the colour of the text around it. */
export function icon(name: IconName): string {
  return name in FIGURES ? figure(FIGURES[name as FigureName]) : tool(TOOL_OUTLINES[name as ToolName]);
}

function tool(outline: string): string {
  return (
    `<svg viewBox="0 0 ${BOX} ${BOX}" width="${SIZE}" height="${SIZE}" aria-hidden="true" fill="none" ` +
    `stroke="currentColor" stroke-width="${PEN}" stroke-linecap="round" stroke-linejoin="round"><path d="${outline}"/></svg>`
  );
}

function figure({ body, line, solid, dash }: Figure): string {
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
