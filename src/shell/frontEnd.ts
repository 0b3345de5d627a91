/** The page's hooks as the core calls them: each is looked up at every call, since the page may replace it at any time. */
import type { PageHooks } from '../page/hooks.ts';
import { orvella } from './hostPage.ts';

export const frontEnd = new Proxy({} as PageHooks, {
  get:
    (_, name: keyof PageHooks) =>
    (...values: unknown[]) => {
      const page = orvella().frontend;
      if (!page?.[name]) throw new Error(`The page has no ${name}`);
      return Reflect.apply(page[name], page, values);
    },
});
