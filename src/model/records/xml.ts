/** Writes XML as text, and reads the elements of a parsed document. */

/** Every element carries this prefix, and is looked up by its literal name. */
const PREFIX = 'ovm:';

const PROLOG = '<?xml version="1.0" encoding="utf-8"?>';

const ESCAPES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&#39;',
  '<': '&lt;',
  '>': '&gt;',
};

const NEEDS_CARE = /[&"'<>\p{Cc}\p{Cs}\u2028\uFFFE\uFFFF]/gu;

/** Control characters and halves of surrogate pairs: one of them would spoil the whole document. */
const FORBIDDEN = /[^\t\n\r\x7F-\u2028]/;

/** Parsers turn a bare tab or line break in an attribute into a blank, so these are written as references. */
export function escapeXml(text: string): string {
  return text.replace(
    NEEDS_CARE,
    (char) => ESCAPES[char] ?? (FORBIDDEN.test(char) ? '' : `&#${char.charCodeAt(0)};`),
  );
}

export function attributeText(name: string, value: string): string {
  return ` ${name}="${escapeXml(value)}"`;
}

export function elementText(name: string, content: string, attributes = ''): string {
  return `<${PREFIX}${name}${attributes}>${content}</${PREFIX}${name}>`;
}

/**
 * A whole document; `writeRoot` writes its root element, beginning with the given attributes. They contain the address of the
 * XML schema for maps, whose host is a setting.
 */
export function documentText(writeRoot: (rootAttributes: string) => string, modelHost = ''): string {
  const model = `http://${modelHost || 'www.orvella.example'}/ovmxschema/mapobjectmodel.xsd`;
  const rootAttributes = [
    attributeText('xmlns:xsi', 'http://www.w3.org/2001/XMLSchema-instance'),
    attributeText('xmlns:ovm', model),
    attributeText('xsi:schemaLocation', model),
  ];
  return PROLOG + writeRoot(rootAttributes.join(''));
}

/** The parts of a parsed document that reading uses; a browser's parser and any other DOM parser have them. */
export interface XmlNode {
  readonly nodeType: number;
  readonly nodeName: string;
  readonly nodeValue: string | null;
  readonly nextSibling: XmlNode | null;
}

export interface XmlElement extends XmlNode {
  readonly firstChild: XmlNode | null;
  readonly textContent: string | null;
  readonly attributes: ArrayLike<{ readonly name: string; readonly value: string }>;
  getAttribute(name: string): string | null;
}

interface XmlDocument {
  readonly documentElement: XmlElement | null;
  getElementsByTagName(name: string): { readonly length: number };
}

export interface XmlParser {
  parseFromString(text: string, type: 'application/xml'): XmlDocument;
}

/** The XML declaration. It is removed, as it may name the encoding of the original file, which some parsers would apply. */
const DECLARATION = /^\s*(<\?xml\s[^>]*>)?/;

/** Entities can turn a short text into gigabytes. No program uses them in the documents that are read here. */
const EXPANDING = '<!ENTITY';

/**
 * The root element, or null for a text that is not well-formed XML. Browsers answer such a text with a document
 * that tells the error, as its root or somewhere inside what they could read; other parsers throw.
 */
export function parseXml(text: string, parser: XmlParser = new DOMParser()): XmlElement | null {
  if (text.includes(EXPANDING)) return null;
  try {
    const document = parser.parseFromString(text.replace(DECLARATION, ''), 'application/xml');
    return document.getElementsByTagName('parsererror').length > 0 ? null : document.documentElement;
  } catch {
    return null;
  }
}

const ELEMENT_NODE = 1;

export function isElement(node: XmlNode): node is XmlElement {
  return node.nodeType === ELEMENT_NODE;
}

export function* nodesIn(parent: XmlElement): Generator<XmlNode> {
  for (let node = parent.firstChild; node; node = node.nextSibling) yield node;
}

/** The direct children with one of these full names, in document order. */
export function* elementsIn(parent: XmlElement, ...names: string[]): Generator<XmlElement> {
  for (const node of nodesIn(parent)) if (isElement(node) && names.includes(node.nodeName)) yield node;
}

/** The direct children with one of these names, which lack the prefix that all share. */
export const childrenOf = (parent: XmlElement, ...names: string[]): Generator<XmlElement> =>
  elementsIn(parent, ...names.map((name) => PREFIX + name));

/** The first direct child with one of these full names. */
export function elementIn(parent: XmlElement, ...names: string[]): XmlElement | undefined {
  for (const element of elementsIn(parent, ...names)) return element;
  return undefined;
}

export const childOf = (parent: XmlElement, name: string) => elementIn(parent, PREFIX + name);

/** The name of an element without the prefix that all share. */
export function nameOf(element: XmlElement): string {
  return element.nodeName.slice(PREFIX.length);
}
