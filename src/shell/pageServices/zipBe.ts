/**
 * Zip archives as Base64 data addresses, for scripts that a page carries inside itself. Every answer comes by a callback, in
 * a later turn. The editor itself doesn't use this: exported pages and hosts do.
 */
import { strFromU8, strToU8, unzipSync, type Zippable, zipSync } from 'fflate';
import { base64 } from '../../foundation/texts/codecs.ts';

export interface Entry {
  readonly filename: string;
  readonly bytes: Uint8Array;
}

export interface ZipBeFile {
  readonly name: string;
  /** The text, or the bytes as a data address. */
  readonly data: string;
}

interface ZipWriter {
  readonly files: Zippable;
}

type OnProgress = (current: number, total: number) => void;

const asData = (mediaType: string, bytes: Uint8Array): string =>
  `data:${mediaType};base64,${base64.encodeFromBytes(bytes)}`;

function readArchive(archive: string): Entry[] {
  const bytes = base64.decodeToBytes(archive.slice(archive.indexOf(',') + 1));
  if (!bytes) throw new Error('The archive is damaged.');
  const names: string[] = [];
  unzipSync(bytes, { filter: ({ name }) => names.push(name) < 0 });
  // One by one, since several may have the same name.
  return names.map((filename, index) => {
    let at = 0;
    const found = unzipSync(bytes, { filter: () => at++ === index });
    return { filename, bytes: found[filename] ?? new Uint8Array() };
  });
}

const later = (work: () => void): void => void setTimeout(work);

export class ZipBe {
  getEntries(
    archive: string,
    onEnd: (entries: Entry[]) => void,
    onFailed: (reason: string) => void = (reason) => alert(reason),
  ): void {
    later(() => {
      let entries: Entry[];
      try {
        entries = readArchive(archive);
      } catch (error) {
        onFailed(`The archive cannot be read: ${error instanceof Error ? error.message : error}`);
        return;
      }
      onEnd(entries);
    });
  }

  getEntryFile({ bytes }: Entry, onEnd: (text: string) => void, onProgress?: OnProgress): void {
    later(() => {
      onProgress?.(bytes.length, bytes.length);
      onEnd(strFromU8(bytes));
    });
  }

  getEntryFile64({ bytes }: Entry, onEnd: (data: string) => void, onProgress?: OnProgress): void {
    later(() => {
      onProgress?.(bytes.length, bytes.length);
      onEnd(asData('', bytes));
    });
  }

  unzipOne(archive: string, name: string, onEnd: (text: string) => void): void {
    this.getEntries(archive, (entries) => {
      for (const entry of entries) if (entry.filename === name) this.getEntryFile(entry, onEnd);
    });
  }

  unzipOne64(archive: string, name: string, onEnd: (data: string) => void): void {
    this.getEntries(archive, (entries) => {
      for (const entry of entries) if (entry.filename === name) this.getEntryFile64(entry, onEnd);
    });
  }

  /** The named entries come as texts, all others as data addresses. */
  unzipAll(archive: string, texts: readonly string[], onEnd: (files: ZipBeFile[]) => void): void {
    this.getEntries(archive, (entries) => {
      onEnd(
        entries.map(({ filename, bytes }) => ({
          name: filename,
          data: texts.includes(filename) ? strFromU8(bytes) : asData('', bytes),
        })),
      );
    });
  }

  /** Runs every entry as a script. Only for what the page itself carries: other archives are refused. */
  unzipEval(archive: string, onFailed?: (reason: string) => void): void {
    const { tessaly_global_JS64: own } = globalThis as { tessaly_global_JS64?: string };
    if (!own || archive.slice(archive.indexOf(',') + 1) !== own) {
      alert('Only scripts that this page brings along can run here.');
      return;
    }
    const run = (entries: Entry[]) => {
      for (const entry of entries) this.getEntryFile(entry, (text) => this.evalLike(text));
    };
    this.getEntries(archive, run, onFailed);
  }

  /** Runs the text in a script element, which also works on pages that forbid `eval`. */
  evalLike(text: string): void {
    const script = document.createElement('script');
    script.text = text;
    document.body.append(script);
  }

  create(onInit: (writer: ZipWriter) => void): void {
    later(() => onInit({ files: {} }));
  }

  addEntry(writer: ZipWriter, name: string, text: string, onDone: () => void): void {
    writer.files[name] = strToU8(text);
    later(onDone);
  }

  zipWrite({ files }: ZipWriter, onClosed: (archive: string) => void): void {
    later(() => onClosed(asData('application/zip', zipSync(files))));
  }

  zipOne(name: string, text: string, onEnd: (archive: string) => void): void {
    this.create((writer) => {
      this.addEntry(writer, name, text, () => this.zipWrite(writer, onEnd));
    });
  }
}
