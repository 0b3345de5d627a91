/** Copied items for whoever reads HTML from the clipboard: mail programs see their outline, maps the items themselves. */
import { type ClipboardData, clipboardToText, clipboardToXml } from '../model/live/clipboard/clipboard.ts';
import { escapeXml } from '../model/records/xml.ts';

/**
 * One text, read in two ways. XML skips all from `<?html` to the next `?>`, and finds nothing but the copied items. HTML skips
 * the same only to the next `>`, so it finds the texts, and then takes the items for a style sheet, which nobody reads and
 * every program drops.
 */
export function clipboardToHtml(data: ClipboardData, modelHost?: string): string {
  const texts = listOf(clipboardToText(data).split('\r\n'));
  const items = clipboardToXml(data, modelHost);
  return `${items.replace('?>', () => `?><?html >${texts}<style ?>`)}<?html </style ?>`;
}

/** Takes lines with a tab for each level. A text alone is no list: it may be meant for the middle of a sentence. */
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
