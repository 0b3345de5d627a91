/** Brings the editor up, once the page's own script has run. */
import { createSettings } from '../foundation/settings.ts';
import { whenIdle } from '../foundation/timers.ts';
import { createEditor } from './createEditor.ts';
import type { Editor } from './editor.ts';
import { functionsOf } from './entryPoints/allFunctions.ts';
import { bindEntryPoints } from './entryPoints/bind.ts';
import { ErrorHook } from './errorHook.ts';
import { HostNotifier, hostScope } from './hostNotifier.ts';
import { orvella } from './hostPage.ts';
import { ui } from './ui.ts';

/**
 * The order matters: the page calls the entry points as soon as it is created, and `ui.start` needs the kind of user,
 * which `beginFromQuery` reads from the address.
 */
export function boot(): Editor {
  const settings = createSettings(orvella(), location.href);
  const host = new HostNotifier(settings, hostScope());
  const errors = new ErrorHook(host, (text) => alert(text));
  errors.listen(window);

  const editor = createEditor({ settings, host, errors });
  const { controller, formats, interaction, ports, services, view, webMaps } = editor;
  bindEntryPoints(globalThis, functionsOf(editor), {
    activeMap: () => controller.activeMap,
    commands: () => interaction.machine.commands,
  });

  if (!settings.isInWebView) ui.onProgressStarting('preparing', false);
  ui.create();
  ports.frames.start();
  if (settings.isInWebView) ui.onProgressFinishing('preparing', false);
  const begun = settings.startFromQuery ? webMaps.beginFromQuery() : Promise.resolve();
  const loadFormats = () => formats.load().catch(console.error);
  const tellReady = () => host.send('onProgramReady');
  // Hosts get exported text as a return value, so they may begin only when all formats have loaded. A page shows its map first.
  if (settings.isInWebView) void loadFormats().then(tellReady);
  else {
    tellReady();
    void begun.then(whenIdle).then(loadFormats);
  }
  ui.start();
  // Toolbars that the page shows only now may cover the middle of a map that is open already.
  if (controller.activeMap) view.viewportOf(controller.activeMap).keepMiddle();
  services.manipulator.start();
  services.research.start();
  return editor;
}
