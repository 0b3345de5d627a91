import type { PMapDocument } from '../model/live/map.ts';
import { readOutline, writeOutline } from './outline.ts';
import { addOutline } from './pasteText.ts';

/** Text files with an outline become maps, and the other way round. */
export const textFiles = {
  read(text: string): (map: PMapDocument) => void {
    const ideas = readOutline(text);
    return (map) => void addOutline(map, ideas);
  },
  ending: '.txt',
  mediaType: 'text/plain',
  write: writeOutline,
};
