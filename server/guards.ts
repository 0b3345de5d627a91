/**
 * The service has no accounts: whoever reaches it may do everything. So it takes changes only from its own pages, and answers
 * only requests to an IP address or one of its own names: other sites may point a name of theirs at it (DNS rebinding).
 */

import type { IncomingHttpHeaders } from 'node:http';
import { isIP } from 'node:net';
import { hostname } from 'node:os';
import { Refusal } from './refusal.ts';
import type { ServiceSettings } from './settings.ts';

const hostOf = (origin: string): string => (URL.canParse(origin) ? new URL(origin).host : '');
/** Without the port, and without the brackets around some addresses. */
const nameOf = (host: string): string => host.replace(/:\d*$/, '').replace(/^\[|\]$/g, '');

/** A proxy often asks under another name than the one that stands in the browser. */
const OTHER_SITE =
  'Other sites may not change anything here. If this is no other site, the proxy in front of the service has to pass on the header "Host" as it came.';

/** Throws for a request that the service must not answer. */
export type Guard = (
  headers: IncomingHttpHeaders,
  asks: {
    toChange: boolean;
    /** Shared pages may send this request, too. They run in a sandbox, so their origin is 'null'. */
    fromPublished?: boolean;
  },
) => void;

export function guardFor({ host, names }: ServiceSettings): Guard {
  const machine = hostname().toLowerCase();
  const known = new Set(['localhost', machine, `${machine}.local`, host.toLowerCase(), ...names]);
  return ({ host: asked = '', origin }, { toChange, fromPublished }) => {
    const own = asked.toLowerCase();
    const name = nameOf(own);
    if (!known.has(name) && !isIP(name)) {
      throw new Refusal(
        403,
        `This service does not go by the name "${name}". The setting HOST_NAMES can add it.`,
      );
    }
    const isOwn = origin === undefined || hostOf(origin) === own || (fromPublished && origin === 'null');
    if (toChange && !isOwn) {
      throw new Refusal(403, OTHER_SITE);
    }
  };
}
