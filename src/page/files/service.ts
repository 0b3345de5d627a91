/** The page's own calls to the hosting service. */

/** A request that takes longer has failed; the layer over the page must not stay. */
const PATIENCE = 60_000;

export async function post(path: string, body: string, mapKey?: string | null): Promise<Response> {
  const query = mapKey === undefined ? '' : `?mapKey=${encodeURIComponent(mapKey ?? '')}`;
  const reply = await fetch(`${path}${query}`, {
    method: 'POST',
    body,
    headers: { 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' },
    cache: 'no-store',
    signal: AbortSignal.timeout(PATIENCE),
  });
  if (!reply.ok) throw new Error(`${path} answered ${reply.status}`);
  return reply;
}
