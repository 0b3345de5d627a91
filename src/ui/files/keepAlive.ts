import { outerWindow } from '../../foundation/browser/outerWindow.ts';
import { backend } from '../backend.ts';
import { post } from './serviceCalls.ts';

const PERIOD = 60_000;

/** Tells the service that a signed-in user still works on this map, and takes over the map's present name from its answer. */
async function tell(): Promise<void> {
  const mapKey = backend.getActiveMapKey() ?? '';
  const form = new URLSearchParams({
    dt: new Date().toLocaleString(),
    mapKey,
    mapName: backend.getActiveMapName() ?? '',
    mapInstanceId: backend.getActiveMapInstanceId() ?? '',
  });
  const reply = await post('/Editor/IAmAlive', String(form));
  const { name }: { name?: string } = await reply.json();
  // Another map may have been opened meanwhile.
  if (!name || backend.getActiveMapKey() !== mapKey) return;
  backend.setActiveMapName(name);
  outerWindow().document.title = name;
}

/** Reports once a minute, and when the user returns to this window, perhaps after renaming the map on the page of maps. */
export function keepAlive(): void {
  // A failure is ignored, since the next call tries again.
  const tellIfPossible = () => void tell().catch(() => {});
  setInterval(tellIfPossible, PERIOD);
  window.addEventListener('focus', tellIfPossible);
}
