import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** What would be in the way of somebody who hears the page. */
export function hindrances(page: Page): Promise<string[]> {
  return page.evaluate(`${axe.source}; axe.run().then(({ violations }) =>
    violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => id + ': ' + html.slice(0, 120))))`);
}
