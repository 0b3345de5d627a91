/** The page's hooks as the core calls them: each is looked up at every call, since the page may replace it at any time. */
import type { UiHooks } from '../ui/hooks.ts';
import { orvella } from './hostPage.ts';

/** Defaults for hooks that a host's page may leave out. */
const STAND_INS: Partial<UiHooks> = {
  loadTour: async () => {},
  cursorInNote: () => undefined,
  writesLetters: () => false,
  askYesOrNo: async (question) => confirm(question),
};

export const ui = new Proxy({} as UiHooks, {
  get:
    (_, name: keyof UiHooks) =>
    (...values: unknown[]) => {
      const page = orvella().frontend;
      const hook = page && (page[name] ?? STAND_INS[name]);
      if (!hook) throw new Error(`The page has no ${name}`);
      return Reflect.apply(hook, page, values);
    },
});
