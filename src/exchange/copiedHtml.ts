/** Copied items for whoever reads HTML from the clipboard: mail programs see their outline, maps the items themselves. */
import { type ClipboardData, clipboardToText, clipboardToXml } from '../model/live/clipboard/clipboard.ts';
import { escapeXml } from '../model/records/xml.ts';

/** What XML takes for an instruction is HTML for others, and in a style sheet these expect nothing to read. */
const FOR_HTML = { start: '<?html >', hideRest: '<style ?>', end: '<?html </style ?>' };

/** One text, read in two ways: as XML it is nothing but the copied items, as HTML nothing but their texts. */
export function clipboardToHtml(data: ClipboardData): string {
  const texts = listOf(clipboardToText(data).split('\r\n'));
  const { start, hideRest, end } = FOR_HTML;
  return clipboardToXml(data).replace('?>', () => `?>${start}${texts}${hideRest}`) + end;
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
