/**
 * The file of a stored map has two lines of JSON: what a list shows of the map, then the map. So both are replaced together, and
 * a list needs to read only the first line.
 */
import { type FileHandle, open } from 'node:fs/promises';
import { Refusal } from '../refusal.ts';
import { readOrNothing } from './files.ts';
import { type MapText, parseMap, parseObject } from './mapText.ts';

export type Head = Omit<MapText, 'record'>;

export interface FileSummary {
  /** Empty when the file is too damaged to tell. */
  readonly name: string;
  readonly hasThumbnail: boolean;
  /** It cannot be opened, but somebody may still get something out of its file. */
  readonly isDamaged: boolean;
  /** The map's key. */
  readonly key?: string | undefined;
}

export const damaged = () => new Refusal(422, 'The file of this map is damaged.');

export const linesOf = ({ record, ...head }: MapText): string => `${JSON.stringify(head)}\n${record}\n`;

/** Every complete file ends with this. */
const END = '}\n';

/** The map in such a file. Throws when any of it is damaged. */
function readLines(text: string): MapText {
  const end = text.indexOf('\n');
  const head = headIn(text.slice(0, end));
  const record = text.slice(end + 1);
  if (!head || !record.endsWith(END)) throw damaged();
  parseMap(record);
  return { ...head, record: record.trimEnd() };
}

/** Returns undefined when the file is missing, or any of it is damaged. */
export async function readStoredMap(path: string): Promise<MapText | undefined> {
  const bytes = await readOrNothing(path);
  try {
    return bytes && readLines(bytes.toString());
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

export function headIn(line: string): Head | undefined {
  try {
    const head = parseObject(line);
    return typeof head.name === 'string' ? (head as unknown as Head) : undefined;
  } catch {
    return undefined;
  }
}

/** Throws when the file is damaged, missing, or cannot be read. */
export async function readHead(path: string): Promise<Head> {
  const head = headIn(await reading(path, firstLine));
  if (!head) throw damaged();
  return head;
}

export const readSummary = (path: string): Promise<FileSummary> =>
  reading(path, async (file) => {
    const line = await firstLine(file);
    const head = headIn(line);
    return {
      name: head?.name ?? nameLeft(line),
      hasThumbnail: Boolean(head?.thumb64),
      isDamaged: !head || !(await isWhole(file)),
      key: head?.key,
    };
  });

async function reading<T>(path: string, read: (file: FileHandle) => Promise<T>): Promise<T> {
  const file = await open(path);
  try {
    return await read(file);
  } finally {
    await file.close();
  }
}

/** Bytes that hold the first line of most files. */
const PART = 64 * 1024;

async function firstLine(file: FileHandle): Promise<string> {
  const parts: Buffer[] = [];
  for (;;) {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(PART));
    const part = buffer.subarray(0, bytesRead);
    const end = part.indexOf('\n');
    parts.push(end < 0 ? part : part.subarray(0, end));
    if (end >= 0 || bytesRead === 0) return Buffer.concat(parts).toString();
  }
}

/** Whether the file ends as it should. Most damaged ones were cut, or hold nothing but zeros. */
async function isWhole(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat();
  const start = Math.max(0, size - END.length);
  const { buffer } = await file.read(Buffer.alloc(END.length), 0, END.length, start);
  return buffer.toString() === END;
}

/** The name in a file that was cut soon after it. */
function nameLeft(line: string): string {
  const [, name = '""'] = /^\{"name":("(?:[^"\\]|\\.)*")/.exec(line) ?? [];
  try {
    return String(JSON.parse(name));
  } catch {
    return '';
  }
}
