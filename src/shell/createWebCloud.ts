import type { ChangeSignal } from '../foundation/changeSignal.ts';
import type { Settings } from '../foundation/settings.ts';
import { delay } from '../foundation/timers.ts';
import type { WebCloud, WebCloudParts } from '../importExport/web/webCloud.ts';
import type { StateMachine } from '../interaction/machine/stateMachine.ts';
import type { StateMachineParts } from '../interaction/machine/stateMachineParts.ts';
import type { UiHooks } from '../ui/hooks.ts';
import type { MindMapView } from '../view2d/mapView.ts';
import type { MapIdentity } from './maps/identity.ts';
import type { ServiceClient } from './maps/service/client.ts';

interface CloudParts extends Pick<WebCloudParts, 'activeMap'> {
  readonly settings: Settings;
  readonly identity: Pick<MapIdentity, 'isStored' | 'mapKey'>;
  readonly service: ServiceClient;
  readonly view: MindMapView;
  readonly ui: UiHooks;
  /** Made after this, since its commands look things up. */
  machine(): StateMachine;
  /** Told when the user may have begun or ended something on the map. */
  readonly activitySignal: ChangeSignal;
}

/** Look-ups on the web. Few pages have a graph service, so the code loads with the first look-up. */
interface LazyWebCloud extends Readonly<StateMachineParts['webCloud']> {
  mapChanged(): void;
}

const NOT_LOADED =
  'Sorry, but what looks things up could not be loaded. Please try again, or reload the page.';

/** After this many milliseconds without a key, the user has finished typing. */
const REST = 1000;

export function createWebCloud({
  settings,
  identity,
  service,
  view,
  ui,
  activeMap,
  machine,
  activitySignal,
}: CloudParts): LazyWebCloud {
  let lastKey = 0;
  const noteKey = () => {
    lastKey = performance.now();
  };
  window.addEventListener('keydown', noteKey, { capture: true });
  window.addEventListener('input', noteKey, { capture: true });
  const isFree = () => machine().isInState('IdleState') && !machine().isGuided;
  const surroundings: Omit<WebCloudParts, 'service'> = {
    settings,
    activeMap,
    requestMetaData: () => ({
      mapKey: identity.isStored ? identity.mapKey : '',
      anonymous: settings.isAnonymousUser,
    }),
    beginProgress: (kind) => ui.onProgressStarting(kind, true),
    endProgress: (kind) => ui.onProgressFinishing(kind, true),
    block: () => machine().block(),
    unblock: () => machine().unblock(),
    centerView(map, center) {
      const viewport = view.viewportOf(map);
      return new Promise((resolve) => viewport.centerMapAt(center ?? viewport.center, resolve));
    },
    async whenIdle() {
      for (let left = REST; left > 0; left = lastKey + REST - performance.now()) {
        await delay(left);
        await activitySignal.waitUntil(isFree);
      }
    },
    tell: (message) => ui.showConstraintWarning({ message }),
  };

  let cloud: Promise<WebCloud> | undefined;
  const load = async () => {
    const [{ WebCloud }, { graphService }] = await Promise.all([
      import('../importExport/web/webCloud.ts'),
      import('./maps/service/graphs.ts'),
    ]);
    return new WebCloud({ ...surroundings, service: graphService(service, settings) });
  };
  const use = async (work: (cloud: WebCloud) => unknown) => {
    if (!settings.spiderOn && !settings.vivoOn) return;
    cloud ??= load();
    try {
      work(await cloud);
    } catch (error) {
      console.error(error);
      cloud = undefined;
      surroundings.tell([NOT_LOADED]);
    }
  };
  return {
    lookup: (done) => void use((loaded) => loaded.lookup(done)),
    explore: (detail, done) => void use((loaded) => loaded.explore(detail, done)),
    tryAutomaticLookUp: (topic) => void use((loaded) => loaded.tryAutomaticLookUp(topic)),
    mapChanged: () =>
      void cloud?.then(
        (loaded) => loaded.mapChanged(),
        () => {},
      ),
  };
}
