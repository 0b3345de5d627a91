import { ContentAny, ContentDeleted, decodeUpdate, Item } from 'yjs';
import { VALUES_NAME } from '../../src/history/sharing/messages.ts';
import { isSharedValue } from '../../src/history/sharing/values.ts';

function isValue(content: unknown): boolean {
  if (content instanceof ContentDeleted) return true;
  if (!(content instanceof ContentAny) || content.arr.length !== 1) return false;
  const [value] = content.arr;
  return typeof value === 'string' && isSharedValue(value);
}

/** Whether an update does nothing but write shared values. It is asked before anybody applies the update. */
export function isUpdateOfValues(update: Uint8Array): boolean {
  try {
    return decodeUpdate(update).structs.every((struct) => {
      if (!(struct instanceof Item)) return true;
      const { parent, content } = struct;
      // A value that replaces another one names neither the map nor the key.
      return (parent === null || String(parent) === VALUES_NAME) && isValue(content);
    });
  } catch {
    return false;
  }
}
