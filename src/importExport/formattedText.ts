/** Converts formatted text of other programs to plain text for topics, and to HTML for notes. */
import { cleanHtml } from '../foundation/texts/cleanHtml.ts';
import {
  elementIn,
  escapeXml,
  isElement,
  nodesIn,
  type XmlElement,
  type XmlNode,
} from '../model/records/xml.ts';

/** Never shown as text. */
const SILENT: ReadonlySet<string> = new Set(['head', 'title', 'style', 'script', 'template']);
/** Elements that begin and end with a line break. */
const BLOCKS = /^(p|div|li|ul|ol|dl|dt|dd|h[1-6]|tr|table|pre|blockquote|hr|body)$/;
/** Elements without an end tag in HTML. */
const VOID = /^(area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/;
/** Other names are dropped: office programs add elements and attributes whose names may be invalid in XML. */
const PLAIN_NAME = /^[a-z][a-z\d-]*$/;

const textIn = (node: XmlNode) => node.nodeValue ?? '';
const isText = ({ nodeType }: XmlNode) => nodeType === 3 || nodeType === 4;
const nameOf = (element: XmlElement) => element.nodeName.toLowerCase();

const parseHtml = (html: string): XmlElement => new DOMParser().parseFromString(html, 'text/html').body;

/** The `body` of an HTML page inside an element, if there is one. */
export function bodyIn(element: XmlElement): XmlElement | undefined {
  const html = elementIn(element, 'html', 'HTML');
  return html && (elementIn(html, 'body', 'BODY') ?? html);
}

/** A line for each paragraph, line break and list item; for a picture alone the name of its file. */
export function plainTextOf(element: XmlElement): string {
  const pictures: string[] = [];
  const read = (parent: XmlElement, hasOwnLines: boolean): string => {
    let text = '';
    for (const node of nodesIn(parent)) {
      if (isText(node)) text += hasOwnLines ? textIn(node) : textIn(node).replace(/\s+/g, ' ');
      if (!isElement(node)) continue;
      const name = nameOf(node);
      if (name === 'img') pictures.push(node.getAttribute('src') ?? '');
      if (name === 'br') text += '\n';
      else if (!SILENT.has(name)) {
        const inside = read(node, hasOwnLines || name === 'pre');
        text += BLOCKS.test(name) ? `\n${inside}\n` : inside;
      }
    }
    return text;
  };
  const lines = read(element, false)
    .split('\n')
    .map((line) => line.replace(/\s+/g, ' ').trim());
  return (
    lines.filter(Boolean).join('\n') || (pictures[0]?.split(/[\\/]/).at(-1)?.replaceAll('%20', ' ') ?? '')
  );
}

/** The plain text of HTML, with a line for each paragraph. Needs a browser's parser. */
export const plainTextOfHtml = (html: string): string => plainTextOf(parseHtml(html));

/** The content of an element, in a form that HTML and XML read alike: HTML would take an empty `<b/>` for a start tag. */
export function markupIn(parent: XmlElement): string {
  let markup = '';
  for (const node of nodesIn(parent)) {
    if (isText(node)) markup += escapeXml(textIn(node)).replaceAll('&#10;', '\n');
    if (isElement(node) && !SILENT.has(nameOf(node))) markup += markupOf(node);
  }
  return markup;
}

function markupOf(element: XmlElement): string {
  const name = nameOf(element);
  if (!PLAIN_NAME.test(name)) return markupIn(element);
  const attributes = Array.from(element.attributes)
    .filter((attribute) => PLAIN_NAME.test(attribute.name))
    .map((attribute) => ` ${attribute.name}="${escapeXml(attribute.value)}"`)
    .join('');
  return VOID.test(name) ? `<${name}${attributes}/>` : `<${name}${attributes}>${markupIn(element)}</${name}>`;
}

/** A note without scripts and the like, as markup for an XML file. Needs a browser's parser. */
export const noteAsXml = (html: string): string => markupIn(parseHtml(cleanHtml(html)));

/** Plain text as HTML that looks like it. */
export const htmlOfPlainText = (text: string): string =>
  escapeXml(text.replace(/\r\n?/g, '\n')).replaceAll('&#10;', '<br>');

/** The rest of a tag. Only a few attributes stand there without a value: in "a<b and c>d" there is no tag. */
const TAG_END = String.raw`(?:(?:\s+[\w:-]+)+\s*=[^<>]*|(?:\s+(?:border|hidden|noshade|nowrap))?\s*/?)>`;
const LINES = 'br|p|div|ul|ol|li|dl|table|pre|blockquote|center|h[1-6]|html|body';
/** If a text contains one of these tags, its line breaks are tags as well. */
const LINE_TAG = new RegExp(`<(?:${LINES})${TAG_END}`, 'i');
const FORMATS =
  'a|abbr|b|big|cite|code|del|em|font|hr|i|img|ins|kbd|mark|q|s|samp|small|span|strike|strong|sub|sup|time|tt|u|var';
const FORMAT_TAG = new RegExp(`</(?:${FORMATS})>|<(?:hr|img)${TAG_END}`, 'i');
/** Begins something else in angle brackets, such as a mail address. */
const NO_TAG = new RegExp(`<(?!!--|/?(?:${FORMATS})${TAG_END})`, 'gi');

/** Maps store notes as whole documents, and this editor writes them as such. Other programs put one within another. */
const AROUND_BODY = /^(<html><body>)+|(<\/body><\/html>)+$/g;

/** HTML for a note that may be plain text, or HTML that uses plain line breaks. */
export function noteFromText(text: string): string {
  if (LINE_TAG.test(text)) return text.replace(AROUND_BODY, '');
  if (!FORMAT_TAG.test(text)) return htmlOfPlainText(text);
  // A ruler ends its line by itself.
  return text.replace(NO_TAG, '&lt;').replace(/(<hr\b[^>]*>)?(?:\r\n?|\n)/gi, (_, ruler) => ruler ?? '<br>');
}

/** Joins the parts of a note, each on lines of its own. */
export function noteOfParts(...parts: readonly (string | undefined)[]): string | undefined {
  const given = parts.filter(Boolean);
  return given.length > 1 ? given.map((part) => `<div>${part}</div>`).join('') : given[0];
}
