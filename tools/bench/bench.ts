/** Measures how the editor copes with large maps, in a real browser. `npm run bench -- 5000` takes one size only. */
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { findBrowser } from '../lib/testBrowser.ts';
import { LARGE_CHANGES, measureLargeChanges } from './largeChanges.ts';
import { measureLoad } from './load.ts';
import { measureResponsiveness, RESPONSIVENESS } from './responsiveness.ts';
import { measureTogether } from './together.ts';

const TOGETHER = `
People who edit a map of 1,000 topics together; milliseconds. A step from the end of the call that makes it until another
page has drawn it, then the time between the frames of a page while 19 others change a topic each second.
`;

const RESPONSIVENESS_TITLE = `
What a hand feels in the running page, in milliseconds: from its event until the frame that shows it is painted. First with
the whole map in the window, then with a tenth of it. "then" is the slowest frame after a new topic until all is at rest.
`;

const LARGE_CHANGES_TITLE = `
Changes of a whole map, in milliseconds: the longest time between two frames, and after how long one sees something of it.
All topics are deleted; "at others" is a new style as it comes to somebody else who has the map open.
`;

/**
 * Kept as text because the arguments of the command line are text too, so both lists take the same
 * path: printed as they are, and turned into numbers where a measurement needs them.
 */
const SIZES = ['100', '1000', '5000', '20000'];

const EXPLANATION = `
Milliseconds, each the median of several runs. Opening goes from the stored text to the first frame. Frames are those
while the map is dragged, with all of it in the window or a tenth; beside each stand the canvas calls of the same frame made
bare, and how much longer the frame takes than they do. An edit and its undo are drawn too, and saving draws the thumbnail.
`;

/**
 * Two servers take part in turn. The one made here serves the modules that `page.html` loads for
 * the first table; the later measurements get only the browser and start the built product for
 * themselves. Arguments replace the whole list of sizes.
 */
export async function main(args: string[]): Promise<void> {
  const executablePath = findBrowser();
  const server = await createServer({
    configFile: false,
    logLevel: 'error',
    server: { host: '127.0.0.1', hmr: false },
  });
  // Has to come before the address is read below: `resolvedUrls` is empty until the server
  // listens. Its local address ends in a slash, so the path is appended without one.
  await server.listen();
  const browser = await chromium.launch(executablePath ? { executablePath } : {});
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    page.on('pageerror', (error) => console.error(error));
    await page.goto(`${server.resolvedUrls?.local[0]}tools/bench/page.html`);
    console.log(EXPLANATION);
    for (const [row, size] of (args.length > 0 ? args : SIZES).entries()) {
      // As text, since the loader of this file would rewrite the import.
      const script = `import('/tools/bench/page.ts').then((page) => page.measure(${Number(size)}))`;
      const times: Record<string, number> = await page.evaluate(script);
      // The column titles are the keys of the first result, so they can't be printed before one
      // size has been measured.
      if (row === 0) print('topics', Object.keys(times));
      // Short times keep two decimals and others none: 3.456 becomes 3.46, and 16.7 becomes 17.
      print(
        size,
        Object.values(times).map((time) => time.toFixed(time < 10 ? 2 : 0)),
      );
    }
    await page.close();
    console.log(RESPONSIVENESS_TITLE);
    print('topics', RESPONSIVENESS);
    const sizes = (args.length > 0 ? args : SIZES).map(Number);
    // The result is a map by size, so a size given twice yields one row here, though it had two in
    // the first table.
    for (const [size, felt] of await measureResponsiveness(browser, sizes)) {
      print(
        String(size),
        felt.map((time) => time.toFixed(1)),
      );
    }
    console.log(LARGE_CHANGES_TITLE);
    print('topics', LARGE_CHANGES);
    for (const [size, times] of await measureLargeChanges(browser, sizes)) print(String(size), times);
    // The remaining measurements use a map of fixed size, so they are left out when sizes were
    // asked for. The `finally` block still runs on this way out.
    if (args.length > 0) return;
    console.log('\nThe page with a map of 1,000 topics\n');
    printList(await measureLoad(browser));
    console.log(TOGETHER);
    printList(await measureTogether(browser));
  } finally {
    await browser.close();
    await server.close();
  }
}

function printList(figures: Record<string, number>): void {
  for (const [name, figure] of Object.entries(figures)) {
    console.log(`${name.padEnd(26)} ${figure.toFixed(0).padStart(5)}`);
  }
}

function print(first: string, others: readonly string[]): void {
  // Some titles end in a space to stay distinct as keys, such as `bare ` beside `bare`; trimming
  // removes it before the text is aligned. Texts above ten characters are not cut, but shift their
  // row.
  console.log([first, ...others].map((text) => text.trim().padStart(10)).join(' '));
}
