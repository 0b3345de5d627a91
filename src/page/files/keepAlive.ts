import { backend } from '../backend.ts';
import { post } from './service.ts';

const PERIOD = 60_000;

/** Tells the service once a minute that a signed-in user still works on this map. */
export function keepAlive(): void {
  setInterval(() => {
    const form = new URLSearchParams({
      dt: new Date().toLocaleString(),
      mapKey: backend.getActiveMapKey() ?? '',
      mapName: backend.getActiveMapName() ?? '',
      mapInstanceId: backend.getActiveMapInstanceId() ?? '',
    });
    // The next tick tries again.
    post('/Editor/IAmAlive', String(form)).catch(() => {});
  }, PERIOD);
}
