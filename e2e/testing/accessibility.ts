import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** Faults of the page that would hinder people with a screen reader. */
export function accessibilityFaults(page: Page): Promise<string[]> {
  return page.evaluate(`${axe.source}; axe.run().then(({ violations }) =>
    violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => id + ': ' + html.slice(0, 120))))`);
}
