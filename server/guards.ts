// The service has no accounts: whoever reaches it may do everything. So it answers only to its own names, which
// keeps out other sites that point a name of theirs at it, and takes changes only from its own pages.

import { isIP } from 'node:net';
import { hostname } from 'node:os';
import type { FastifyRequest } from 'fastify';
import { Refusal } from './refusal.ts';
import type { ServiceSettings } from './settings.ts';

const hostOf = (origin: string): string => (URL.canParse(origin) ? new URL(origin).host : '');

export function guardFor({ host, names }: ServiceSettings): (request: FastifyRequest) => Promise<void> {
  const machine = hostname().toLowerCase();
  const known = new Set(['localhost', machine, `${machine}.local`, host.toLowerCase(), ...names]);
  return async (request) => {
    const name = request.hostname.toLowerCase();
    if (!known.has(name) && !isIP(name.replace(/^\[|\]$/g, ''))) {
      throw new Refusal(
        403,
        `This service does not go by the name "${name}". The setting HOST_NAMES can add it.`,
      );
    }
    const { origin } = request.headers;
    const changes = request.method !== 'GET' && request.method !== 'HEAD';
    if (changes && origin !== undefined && hostOf(origin) !== request.host.toLowerCase()) {
      throw new Refusal(403, 'Other sites may not change anything here.');
    }
  };
}
