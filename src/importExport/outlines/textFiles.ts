/*
 * Turns a text into an outline and returns a function that adds it to a map; writing goes straight
 * to `writeOutline`.
 */
import type { Importer, TextExporter } from '../formatTable.ts';
import { leftOut, NOT_IN_OUTLINES, someLinks } from '../leftOut.ts';
import { readOutline, writeOutline } from './outline.ts';
import { addOutline } from './pasteText.ts';

/** Reads and writes maps as text files with an outline. */
export const textFiles: Importer & TextExporter = {
  read(text) {
    if (text.includes('\0')) throw new Error('Pictures, archives and programs are no text');
    const ideas = readOutline(text, true);
    // The explicit null keeps `addOutline` from falling back to the last selected topic.
    return (map) => void addOutline(map, ideas, null);
  },
  mediaType: 'text/plain',
  write: writeOutline,
  leftOut: leftOut({
    ...NOT_IN_OUTLINES,
    notes: ({ topics }) => topics.some(({ hasNote }) => hasNote),
    links: someLinks(Boolean),
  }),
};
