import { NOT_LOADED } from './fileFormats.ts';

/** Calls `work` with a part of the editor that loads on its first use. */
export type Later<T> = (work: (part: T) => Promise<void>) => Promise<void>;

/** Loads the part once, also for several callers at the same time. If that fails, the user is told, and the next use retries. */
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
