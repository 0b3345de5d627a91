/** The headers of all responses. */
import type { FastifyReply, FastifyRequest } from 'fastify';

const policy = (rules: Record<string, string>): string =>
  Object.entries({ 'frame-ancestors': "'self'", 'base-uri': "'none'", 'form-action': "'self'", ...rules })
    .map(([subject, sources]) => `${subject} ${sources}`)
    .join('; ');

/** What pages may load and run. No other site can show them in a frame, to make people click there unawares. */
export const POLICIES = {
  /** Maps show pictures from anywhere, and take them along into files. The editors of notes and colours write styles. */
  editor: policy({
    'default-src': "'self'",
    'style-src': "'self' 'unsafe-inline'",
    'img-src': '* data: blob:',
    'media-src': '* data: blob:',
    'font-src': "'self' data:",
    'connect-src': "'self' * data: blob:",
    'object-src': "'none'",
  }),
  /** The page of maps. */
  list: policy({
    'default-src': "'none'",
    'script-src': "'self'",
    'style-src': "'unsafe-inline'",
    'img-src': "'self' data:",
    'connect-src': "'self'",
  }),
  /**
   * Exported pages hold all that they need. They were made elsewhere, so they run in a sandbox: no cookies, no storage, no
   * requests but one (`publishedPolicy`). So do their templates. Sites that open from their links are outside the sandbox, since
   * people are logged in there.
   */
  published:
    'sandbox allow-scripts allow-popups allow-popups-to-escape-sandbox allow-downloads allow-modals; ' +
    "default-src 'none'; " +
    "script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:; font-src data:; frame-ancestors 'self'",
  /** Data and pictures. */
  other: policy({ 'default-src': "'none'", 'style-src': "'unsafe-inline'" }),
};

/**
 * A published page may call this one address, to be published again with what somebody has written there. A proxy may serve it by
 * HTTPS, which the service can't know, and `http:` only stands for both on the usual ports.
 */
export const publishedPolicy = (address: string): string =>
  `${POLICIES.published}; connect-src http://${address} https://${address}`;

/** Files whose address changes with their content: those of the page, and scripts that it requests with a hash. */
const NEVER_CHANGES = /^\/(?:assets\/|scripts\/[^?]+\?)/;

export async function addHeaders({ url }: FastifyRequest, reply: FastifyReply): Promise<void> {
  reply.header('x-content-type-options', 'nosniff').header('referrer-policy', 'same-origin');
  // After a 304, browsers keep the policy that came with the page.
  if (reply.statusCode !== 304 && !reply.hasHeader('content-security-policy')) {
    const isPage = String(reply.getHeader('content-type')).startsWith('text/html');
    reply.header('content-security-policy', isPage ? POLICIES.editor : POLICIES.other);
  }
  if (reply.statusCode === 200 && NEVER_CHANGES.test(url)) {
    reply.header('cache-control', 'public, max-age=31536000, immutable');
  }
  if (reply.hasHeader('content-encoding')) reply.header('vary', 'accept-encoding');
}
