import { expect, test } from 'vitest';
import { changeText } from '../../../model/live/commands/changeText.ts';
import { NO_BROWSER, openShell } from '../../testing/openShell.ts';

test('the debug output tells how much is written into a shared map, also when nothing is drawn', async () => {
  const { controller, settings, sharing } = openShell('/', {}, undefined, {
    person: 'ada',
    browser: NO_BROWSER,
  });
  controller.openDefaultMap();
  const map = controller.activeMap;
  if (!map?.central) throw new Error('The map has no topic');
  await sharing.begin(map);
  const heard: number[] = [];
  settings.debugOnTitle = () => heard.push(Number(settings.debugs[2]));
  changeText(map.central, 'x'.repeat(100));
  await expect.poll(() => heard.at(-1)).toBeGreaterThan(100);
});
