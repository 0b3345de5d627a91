import { NOT_LOADED } from './fileFormats.ts';

/** Hands over a part of the editor that loads only when it is needed. */
export type Later<T> = (work: (part: T) => Promise<void>) => Promise<void>;

/** There is one part, however many ask for it while it loads. Where that fails the user is told, and the next use tries again. */
export function later<T>(load: () => Promise<T>, tell: (paragraphs: readonly string[]) => void): Later<T> {
  let coming: Promise<T> | undefined;
  return async (work) => {
    coming ??= load();
    let part: T;
    try {
      part = await coming;
    } catch (error) {
      console.error(error);
      coming = undefined;
      tell([NOT_LOADED]);
      return;
    }
    await work(part);
  };
}
