/** Copied items as HTML for the clipboard: mail programs read their texts as a list, and this editor the items themselves. */
import { escapeXml } from '../../model/records/xml.ts';

/**
 * One text that can be read in two ways. An XML parser skips everything from `<?html` to the next `?>`, and finds only the copied
 * items. An HTML parser skips only to the next `>`, so it finds the list of texts, and then takes the items for a style sheet,
 * which programs ignore.
 */
export function copiedHtml(outline: string, items: string): string {
  const texts = listOf(outline.split('\r\n'));
  return `${items.replace('?>', () => `?><?html >${texts}<style ?>`)}<?html </style ?>`;
}

/** Takes lines with a tab for each level. A single line does not become a list, so that it can be pasted into a sentence. */
function listOf(lines: readonly string[]): string {
  if (lines.length === 1) return escapeXml(lines.join());
  let html = '';
  let depth = -1;
  for (const line of lines) {
    const text = line.replace(/^\t+/, '');
    const level = Math.min(line.length - text.length, depth + 1);
    html += level > depth ? '<ul>' : `</li>${'</ul></li>'.repeat(depth - level)}`;
    html += `<li>${escapeXml(text)}`;
    depth = level;
  }
  return html + '</li></ul>'.repeat(depth + 1);
}
