import { wholeWindow } from '../../foundation/wholeWindow.ts';
import { backend } from '../backend.ts';
import { post } from './service.ts';

const PERIOD = 60_000;

/** Tells the service that a signed-in user still works on this map. It answers what the map is called by now. */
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
  wholeWindow().document.title = name;
}

/** Once a minute, and when somebody comes back, perhaps from renaming the map on the page of maps. */
export function keepAlive(): void {
  // The next time tries again.
  const tellIfPossible = () => void tell().catch(() => {});
  setInterval(tellIfPossible, PERIOD);
  window.addEventListener('focus', tellIfPossible);
}
