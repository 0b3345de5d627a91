/** Copies text, links and pictures of other programs, with the formats that the tools for notes have as well. */
import { make } from '../../dom.ts';
import { copyColors } from './chosenColor.ts';
import { keepSpaces } from './plainText.ts';

/** Elements that are no visible part of a text. */
const UNSEEN = 'button, datalist, input, noscript, script, select, style, svg, template, textarea, title';

export const nodesIn = (node: Node): Node[] =>
  [...node.childNodes].filter(
    (child) =>
      child instanceof Text ||
      (child instanceof HTMLElement && !child.matches(UNSEEN) && child.style.display !== 'none'),
  );

/** Whether spaces and the ends of lines count in an element. */
export function isPreformatted({ style }: HTMLElement, keepsSpacesOutside: boolean): boolean {
  const spaces = style.whiteSpace || style.getPropertyValue('white-space-collapse');
  return spaces ? /^(pre|break)/.test(spaces) : keepsSpacesOutside;
}

/** Each format with the elements that have it by themselves, and the style that gives it, or takes it from these elements. */
const FORMATS = [
  ['strong', 'b, strong', 'fontWeight', /^(bold|[6-9]\d\d)/],
  ['em', 'cite, em, i, var', 'fontStyle', /^(italic|oblique)/],
  ['u', 'ins, u', 'textDecorationLine', /underline/],
  ['s', 'del, s, strike', 'textDecorationLine', /line-through/],
  ['sub', 'sub', 'verticalAlign', /^sub$/],
  ['sup', 'sup', 'verticalAlign', /^super$/],
  // No style gives this format: only the elements count.
  ['code', 'code, kbd, samp, tt', 'all', /^$/],
] as const;

type Format = (typeof FORMATS)[number][0];

const formatsOf = (element: HTMLElement): Format[] =>
  FORMATS.filter(([, elements, style, value]) => {
    const given = element.style[style];
    return given ? value.test(given) : element.matches(elements);
  }).map(([format]) => format);

/** Formats that the text around has already, which are not given again. */
export type Formats = readonly (Format | 'color')[];

/** Gives the formats of an element to what was copied from it. */
export function applyFormats(copies: Node[], element: HTMLElement, before: Formats = []): Node[] {
  if (copies.length === 0) return copies;
  const span = make('span');
  const isColored = !before.includes('color') && copyColors(span, element);
  const formats = formatsOf(element).filter((format) => !before.includes(format));
  let formatted = copies;
  for (const layer of [...(isColored ? [span] : []), ...formats.map((format) => make(format))]) {
    layer.append(...formatted);
    formatted = [layer];
  }
  return formatted;
}

/** Links look like this in every program, so these formats are not copied. */
const FORMATS_OF_LINKS: Formats = ['u', 'color'];

/** `keepsSpaces`: blanks and line breaks count. */
export function copyInline(node: Node, keepsSpaces: boolean, formats: Formats = []): Node[] {
  if (node instanceof Text) {
    return keepsSpaces ? keepSpaces(node.data) : [new Text(node.data.replace(/[ \t\r\n]+/g, ' '))];
  }
  if (!(node instanceof HTMLElement)) return [];
  if (node.tagName === 'BR') return [make('br')];
  if (node instanceof HTMLImageElement) return copyPicture(node);

  // Links within the other text, such as to a footnote, would lead nowhere here.
  const address = node.tagName === 'A' ? (node.getAttribute('href') ?? '') : '';
  const isLink = /^(https?|mailto|tel|ftp):/i.test(address);
  const before = isLink ? [...formats, ...FORMATS_OF_LINKS] : formats;
  const inside = [...before, ...formatsOf(node)];
  const keepsSpacesInside = isPreformatted(node, keepsSpaces);
  const copies = nodesIn(node).flatMap((child) => copyInline(child, keepsSpacesInside, inside));
  const formatted = applyFormats(copies, node, before);
  if (!isLink || formatted.length === 0) return formatted;
  return [Object.assign(make('a', '', ...formatted), { href: address })];
}

/** Copies a picture, unless it is in a file of the other program, which can't be read. */
function copyPicture(picture: HTMLImageElement): Node[] {
  const { alt } = picture;
  const src = picture.getAttribute('src') ?? '';
  if (!/^(https?|data):/i.test(src)) return [];
  const copy = Object.assign(make('img'), { src, alt });
  const width = Number.parseInt(picture.getAttribute('width') ?? '', 10);
  if (width > 0) copy.width = width;
  return [copy];
}
