import { afterEach, expect, test, vi } from 'vitest';
import { ChangeSignal } from '../foundation/changeSignal.ts';
import { createSettings } from '../foundation/settings.ts';
import { openWithHistory } from '../history/testing/openWithHistory.ts';
import type { StateMachine } from '../interaction/machine/stateMachine.ts';
import type { MindMapView } from '../view2d/mapView.ts';
import { createWebCloud } from './createWebCloud.ts';
import { ServiceClient } from './maps/service/client.ts';
import { ui } from './ui.ts';

afterEach(() => void vi.unstubAllGlobals());

test('a program that looks topics up is called back when the new ones are placed', async () => {
  vi.stubGlobal('window', { addEventListener() {} });
  const hooks = { onProgressStarting() {}, onProgressFinishing() {}, showConstraintWarning: vi.fn() };
  vi.stubGlobal('orvella', { frontend: hooks });
  const { map } = openWithHistory('C');
  const cloud = createWebCloud({
    settings: { ...createSettings(), spiderOn: true },
    identity: { isStored: false, mapKey: '' },
    service: new ServiceClient(async () => Response.json({ result: { nodes: [], edges: [] } })),
    view: {
      viewportOf: () => ({ center: {}, centerMapAt: (_: unknown, then: () => void) => then() }),
    } as unknown as MindMapView,
    ui,
    activeMap: () => map,
    machine: () => ({ block() {}, unblock() {} }) as unknown as StateMachine,
    activitySignal: new ChangeSignal(),
  });
  await new Promise<void>((done) => cloud.lookup(done));
  expect(hooks.showConstraintWarning).not.toHaveBeenCalled();
});
