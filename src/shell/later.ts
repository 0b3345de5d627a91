import { NOT_LOADED } from './fileFormats.ts';

/** Hands over a part of the editor that loads only when it is needed. */
export type Later<T> = (work: (part: T) => Promise<void>) => Promise<void>;

/** Where loading fails the user is told, and the next use tries again. */
export function later<T>(load: () => Promise<T>, tell: (paragraphs: readonly string[]) => void): Later<T> {
  let part: T | undefined;
  return async (work) => {
    try {
      part ??= await load();
    } catch (error) {
      console.error(error);
      tell([NOT_LOADED]);
      return;
    }
    await work(part);
  };
}
