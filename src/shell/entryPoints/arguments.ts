/** How entry points read what the page and native hosts send: nearly always text. */
import { parseOptionalInt } from '../../foundation/geometry/numbers.ts';
import { Guid } from '../../foundation/guid.ts';
import { readWebColor } from '../../importExport/itemFormats.ts';

interface ArgumentTypes {
  /** Any text; absent when nothing was sent. */
  text: string | undefined;
  /** "0x" and six digits, or eight with the opacity last. Web colours, such as "#ff0000", are taken too. */
  color: string | undefined;
  /** True only for the text "true". */
  flag: boolean;
  /** True for any truthy value. */
  truth: boolean;
  whole: number;
  /** May be left out: the command then uses a default. */
  'whole?': number | undefined;
  /** Undefined for 0 and for anything that is no number: the command then changes nothing. */
  steps: number | undefined;
  real: number;
  guid: Guid;
  /** Identifiers with commas between them. Left out, they mean the selection. */
  'guids?': readonly Guid[] | undefined;
  /** What a native host wants of the editor, as the text of a JSON object. */
  options: Readonly<Record<string, unknown>>;
}

export type ArgumentKind = keyof ArgumentTypes;

export type ArgumentsOf<A extends readonly ArgumentKind[]> = {
  -readonly [I in keyof A]: ArgumentTypes[A[I]];
};

const asText = (value: unknown): string | undefined => (value == null ? undefined : String(value));

function readWhole(value: unknown): number {
  const number = parseOptionalInt(asText(value));
  if (number === undefined || Number.isNaN(number)) throw new Error(`"${value}" is no whole number`);
  return number;
}

function readOptions(value: unknown): Record<string, unknown> {
  const options: unknown = JSON.parse(String(value));
  if (typeof options !== 'object' || options === null || Array.isArray(options)) {
    throw new Error('The options are no JSON object');
  }
  return { ...options };
}

const READERS: { [K in ArgumentKind]: (value: unknown) => ArgumentTypes[K] } = {
  text: asText,
  color: (value) => readWebColor(asText(value)),
  flag: (value) => asText(value) === 'true',
  truth: Boolean,
  whole: readWhole,
  'whole?': (value) => (value == null ? undefined : readWhole(value)),
  steps: (value) => parseOptionalInt(asText(value)) || undefined,
  real: (value) => Number.parseFloat(String(value)),
  guid: (value) => Guid.from(asText(value) ?? ''),
  'guids?': (value) => (value == null ? undefined : Guid.parseNGuids(String(value))),
  options: readOptions,
};

/** Reads all arguments before anything happens; one that cannot be read fails the whole call. */
export function readArguments(kinds: readonly ArgumentKind[], sent: readonly unknown[]): unknown[] {
  return kinds.map((kind, index) => READERS[kind](sent[index]));
}
