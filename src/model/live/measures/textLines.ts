import { directionMarker } from '../../../foundation/texts/textDirection.ts';

export interface TextLine {
  readonly text: string;
  readonly width: number;
}

type WidthOf = (text: string) => number;

const LINE_BREAK = /\r\n|\r|\n/;

/**
 * Breaks a text at its line breaks, and where a line would grow wider than allowed: between words, between Chinese and
 * Japanese characters, and inside a word only where it is too wide on its own. Below a width of 1 nothing is wrapped.
 */
export function getTextLines(text: string, maxWidth: number, widthOf: WidthOf): TextLine[] {
  const paragraphs = text.split(LINE_BREAK);
  if (maxWidth < 1) return paragraphs.map((paragraph) => ({ text: paragraph, width: widthOf(paragraph) }));
  const space = text.includes(' ') ? widthOf(' ') : 0;
  const lines: TextLine[] = [];
  for (const paragraph of paragraphs) {
    const paragraphLines: { readonly start: number; end: number; width: number }[] = [];
    let start = 0;
    for (const word of paragraph.split(' ')) {
      let gap = space;
      for (const { text: part, width } of partsOf(word, maxWidth, widthOf)) {
        const end = start + part.length;
        const line = paragraphLines.at(-1);
        const longer = line ? line.width + gap + width : Number.POSITIVE_INFINITY;
        if (line && longer <= maxWidth) {
          line.end = end;
          line.width = longer;
        } else if (line && part === '') {
          // Keyboards on the screen add a space after each word. After a full line it does not start a new one.
          line.end = end;
        } else paragraphLines.push({ start, end, width });
        start = end;
        gap = 0;
      }
      start += 1;
    }
    const withDirection = directionMarker(paragraph);
    for (const { start: from, end, width } of paragraphLines)
      lines.push({ text: withDirection(paragraph.slice(from, end)), width });
  }
  return lines;
}

/** Characters that need no blank between them to begin a new line. */
const WRAPS_ANYWHERE = String.raw`\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}`;
const OPENING = String.raw`\p{Ps}\p{Pi}`;
/** No line begins with these: closing signs, small letters, and signs that repeat or lengthen the one before. */
const CLOSING = String.raw`\p{Pe}\p{Pf}\p{Po}\p{M}々〻ーゝゞヽヾぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ`;
const ANY_WRAPPING_CHARACTER = new RegExp(`[${WRAPS_ANYWHERE}]`, 'u');
const WRAPPING_PARTS = new RegExp(
  `[${OPENING}]*(?:[${WRAPS_ANYWHERE}]|[^${WRAPS_ANYWHERE}${OPENING}]+|$)[${CLOSING}]*`,
  'gu',
);

/** Thai, Lao, Khmer and Burmese, which have blanks only between sentences. */
const HAS_HIDDEN_WORDS = /[\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u;
const ENDS_OPEN = new RegExp(`[${OPENING}]$`, 'u');
const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** The words of such a sentence, with the signs around them. */
function hiddenWordsOf(sentence: string): string[] {
  const found: string[] = [];
  for (const { segment, isWordLike } of words.segment(sentence)) {
    const last = found.at(-1) ?? '';
    const isBehind = !isWordLike && !ENDS_OPEN.test(segment);
    if (last && (isBehind || ENDS_OPEN.test(last))) found[found.length - 1] = last + segment;
    else found.push(segment);
  }
  return found;
}

/** The pieces of a word between which a line may end. */
function partsOf(word: string, maxWidth: number, widthOf: WidthOf): TextLine[] {
  const isWhole = !ANY_WRAPPING_CHARACTER.test(word);
  const width = isWhole ? widthOf(word) : 0;
  // The fast path, for nearly all words.
  if (isWhole && width <= maxWidth) return [{ text: word, width }];
  const runs = isWhole ? [word] : (word.match(WRAPPING_PARTS) ?? []).filter(Boolean);
  const texts = runs.flatMap((run) => (HAS_HIDDEN_WORDS.test(run) ? hiddenWordsOf(run) : run));
  const parts = texts.map((text) => ({ text, width: widthOf(text) }));
  return parts.flatMap((part) => (part.width > maxWidth ? breakWord(part.text, maxWidth, widthOf) : part));
}

const graphemes = new Intl.Segmenter();

/** Cuts a word that is too wide for a line, but never inside a character that consists of several code points. */
function breakWord(word: string, maxWidth: number, widthOf: WidthOf): TextLine[] {
  const parts: TextLine[] = [];
  let part = { text: '', width: 0 };
  for (const { segment } of graphemes.segment(word)) {
    const width = widthOf(segment);
    if (part.text && part.width + width > maxWidth) {
      parts.push(part);
      part = { text: '', width: 0 };
    }
    part = { text: part.text + segment, width: part.width + width };
  }
  return [...parts, part];
}
